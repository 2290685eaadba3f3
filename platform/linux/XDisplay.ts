import { errorText } from '../common/MessageRouter';
import { encodePng } from './png';
import { pair, words, XConnection } from './XConnection';

const Request = {
  getGeometry: 14,
  internAtom: 16,
  changeProperty: 18,
  deleteProperty: 19,
  getProperty: 20,
  sendEvent: 25,
  grabKey: 33,
  ungrabKey: 34,
  queryPointer: 38,
  getImage: 73,
  getKeyboardMapping: 101,
} as const;

const Modifier = { shift: 1, capsLock: 2, ctrl: 4, alt: 8, numLock: 16, any: 0x8000 } as const;
/** A grab holds for exactly one set of modifiers, and the lock keys count as modifiers. */
const LOCK_STATES = [0, Modifier.capsLock, Modifier.numLock, Modifier.capsLock | Modifier.numLock];
const SizeHints = { length: 18, hasMinimum: 16, minWidth: 5, minHeight: 6 } as const;
const CLIENT_MESSAGE = pair(33 | (32 << 8), 0);
/** By which the window manager hears what is sent to the root window. */
const SUBSTRUCTURE_MASK = 0x180000;
const ON_ALL_WORKSPACES = 0xffffffff;
const ASYNCHRONOUS = 1;
const WHOLE_PIXELS = 2;
const XINERAMA_QUERY_SCREENS = 5;

/** In pixels of all monitors together. */
export interface Point {
  x: number;
  y: number;
}

/** In the same pixels. */
export interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** What only the X server can do for a window or for the whole screen. */
export class XDisplay {
  readonly #x: XConnection;
  readonly #grabs = new Map<number, () => void>();

  /** Undefined where there is no X server to be reached; the platform then does without. */
  static async connect(): Promise<XDisplay | undefined> {
    try {
      return process.env.DISPLAY ? new XDisplay(await XConnection.open(process.env.DISPLAY)) : undefined;
    } catch (error) {
      console.warn('[platform] no connection to the X server:', errorText(error));
      return undefined;
    }
  }

  private constructor(x: XConnection) {
    this.#x = x;
    x.on('keyPress', (keycode, state) => {
      this.#grabs.get(pair(keycode, state & (Modifier.shift | Modifier.ctrl | Modifier.alt)))?.();
    });
  }

  /** The top-level windows of one process. */
  async windowsOf(processId: number | undefined): Promise<number[]> {
    const windows = await this.#read(this.#x.root, '_NET_CLIENT_LIST');
    const owners = await Promise.all(windows.map((window) => this.#read(window, '_NET_WM_PID')));
    return windows.filter((_, index) => owners[index]?.[0] === processId);
  }

  async setMinimumSize(window: number, width: number, height: number): Promise<void> {
    const present = await this.#read(window, 'WM_NORMAL_HINTS');
    const hints = Array.from({ length: SizeHints.length }, (_, index) => present[index] ?? 0);
    hints[0] = (present[0] ?? 0) | SizeHints.hasMinimum;
    hints[SizeHints.minWidth] = width;
    hints[SizeHints.minHeight] = height;
    await this.#write(window, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
  }

  /** Takes effect on a desktop with a compositor. */
  async setTransparent(window: number, transparent: boolean): Promise<void> {
    const property = '_NET_WM_WINDOW_OPACITY';
    if (transparent) await this.#write(window, property, 'CARDINAL', [0]);
    else await this.#x.tell(Request.deleteProperty, 0, words(window, await this.#atom(property)));
  }

  setOwner(window: number, owner: number): Promise<void> {
    return this.#write(window, 'WM_TRANSIENT_FOR', 'WINDOW', [owner]);
  }

  /** Some window managers bring a window to the front of its own workspace and leave the user on another. */
  async goToWorkspaceOf(window: number): Promise<void> {
    const { root } = this.#x;
    const [[its], [current]] = await Promise.all([
      this.#read(window, '_NET_WM_DESKTOP'),
      this.#read(root, '_NET_CURRENT_DESKTOP'),
    ]);
    if (its === undefined || current === undefined || its === current || its === ON_ALL_WORKSPACES) return;
    const message = words(CLIENT_MESSAGE, root, await this.#atom('_NET_CURRENT_DESKTOP'), its, 0, 0, 0, 0);
    await this.#x.tell(Request.sendEvent, 0, words(root, SUBSTRUCTURE_MASK), message);
  }

  /** For the keys of letters, digits and signs. Rejects when another program holds the combination. */
  async grabKey(keys: { key: string; ctrl: boolean; shift: boolean; alt: boolean }, action: () => void): Promise<void> {
    const keycode = await this.#keycodeOf(keys.key);
    const modifiers =
      (keys.shift ? Modifier.shift : 0) | (keys.ctrl ? Modifier.ctrl : 0) | (keys.alt ? Modifier.alt : 0);
    this.#grabs.set(pair(keycode, modifiers), action);
    for (const locks of LOCK_STATES) {
      const grab = words(this.#x.root, pair(modifiers | locks, keycode | (ASYNCHRONOUS << 8)), ASYNCHRONOUS);
      await this.#x.tell(Request.grabKey, 0, grab);
    }
  }

  releaseKeys(): Promise<void> {
    this.#grabs.clear();
    return this.#x.tell(Request.ungrabKey, 0, words(this.#x.root, Modifier.any));
  }

  /** None where the server knows of none. */
  monitors(): Promise<Area[]> {
    return this.#askForMonitors().catch(() => []);
  }

  /** The nearest monitor to a point, by default to the mouse. Undefined where the server knows of none. */
  async monitorAt(point?: Point): Promise<Area | undefined> {
    const { x, y } = point ?? (await this.#mouse());
    const distance = ({ left, top, width, height }: Area) =>
      Math.hypot(Math.max(left - x, 0, x - left - width + 1), Math.max(top - y, 0, y - top - height + 1));
    const monitors = await this.monitors();
    return monitors.toSorted((one, other) => distance(one) - distance(other))[0];
  }

  /** What the desktop's panels leave free of a monitor. */
  async freePartOf(monitor: Area): Promise<Area> {
    const [workLeft = 0, workTop = 0, workWidth = 0, workHeight = 0] = await this.#read(this.#x.root, '_NET_WORKAREA');
    const [left, top] = [Math.max(monitor.left, workLeft), Math.max(monitor.top, workTop)];
    const width = Math.min(monitor.left + monitor.width, workLeft + workWidth) - left;
    const height = Math.min(monitor.top + monitor.height, workTop + workHeight) - top;
    // Some desktops tell it for the first monitor only.
    return width > 0 && height > 0 ? { left, top, width, height } : monitor;
  }

  /** Of all monitors together. */
  async size(): Promise<{ width: number; height: number; depth: number }> {
    const geometry = await this.#x.ask(Request.getGeometry, 0, words(this.#x.root));
    return { width: geometry.readUInt16LE(16), height: geometry.readUInt16LE(18), depth: geometry.readUInt8(1) };
  }

  /** All monitors as one PNG picture. */
  async screenshot(): Promise<Buffer> {
    const { width, height, depth } = await this.size();
    if (depth !== 24 && depth !== 32) throw new Error(`A screen of depth ${depth} can't be read`);
    const image = await this.#x.ask(Request.getImage, WHOLE_PIXELS, words(this.#x.root, 0, pair(width, height), ~0));
    return encodePng(width, height, image.subarray(32));
  }

  async #mouse(): Promise<Point> {
    const reply = await this.#x.ask(Request.queryPointer, 0, words(this.#x.root));
    return { x: reply.readInt16LE(16), y: reply.readInt16LE(18) };
  }

  async #askForMonitors(): Promise<Area[]> {
    const reply = await this.#x.ask(await this.#x.opcodeOf('XINERAMA'), XINERAMA_QUERY_SCREENS);
    return Array.from({ length: reply.readUInt32LE(8) }, (_, index) => {
      const at = 32 + 8 * index;
      const [left, top] = [reply.readInt16LE(at), reply.readInt16LE(at + 2)];
      return { left, top, width: reply.readUInt16LE(at + 4), height: reply.readUInt16LE(at + 6) };
    });
  }

  async #keycodeOf(key: string): Promise<number> {
    const { first, count } = this.#x.keycodes;
    const mapping = await this.#x.ask(Request.getKeyboardMapping, 0, Buffer.from([first, count]));
    const symbolsPerKey = mapping.readUInt8(1);
    // The symbol of a Latin character is its code.
    const index = numbersOf(mapping).indexOf(key.length === 1 ? key.charCodeAt(0) : -1);
    if (index < 0) throw new Error(`The keyboard has no key "${key}"`);
    return first + Math.floor(index / symbolsPerKey);
  }

  async #atom(name: string): Promise<number> {
    return (await this.#x.ask(Request.internAtom, 0, words(name.length), Buffer.from(name))).readUInt32LE(8);
  }

  /** Empty when the property or the window is missing. */
  async #read(window: number, property: string): Promise<number[]> {
    const wholeOfAnyType = [0, 0, 0xffff];
    const request = words(window, await this.#atom(property), ...wholeOfAnyType);
    return this.#x.ask(Request.getProperty, 0, request).then(numbersOf, () => []);
  }

  async #write(window: number, property: string, type: string, values: number[]): Promise<void> {
    const atoms = await Promise.all([this.#atom(property), this.#atom(type)]);
    await this.#x.tell(Request.changeProperty, 0, words(window, ...atoms, 32, values.length, ...values));
  }
}

function numbersOf(reply: Buffer): number[] {
  return Array.from({ length: reply.readUInt32LE(4) }, (_, index) => reply.readUInt32LE(32 + index * 4));
}

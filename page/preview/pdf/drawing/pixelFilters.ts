// A worker has no SVG filters, by which the viewer turns the light of a mask into its strength and corrects tones.

type Table = ArrayLike<number>;
/** Changes pixels of four bytes each. */
type Filter = (pixels: Uint8ClampedArray) => void;

/**
 * What a canvas keeps beside its native context: the filter in force, and those put by at each
 * `save`.
 */
interface FilterState {
  filter: Filter | 'none';
  saved: FilterState['filter'][];
  /** A mask is applied after each step that it covers. */
  last?: { filter: Filter; part: string; canvas: OffscreenCanvas };
}

/**
 * Held weakly, so that a canvas nobody uses any more takes its state and its filtered copy with
 * it.
 */
const states = new WeakMap<object, FilterState>();
const newState = (): FilterState => ({ filter: 'none', saved: [] });

/** Draws in this thread, and so ends with it. The `filter` of its context takes what `PixelFilters` makes. */
export function createCanvas(width: number, height: number, options?: CanvasRenderingContext2DSettings) {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { ...options, willReadFrequently: true });
  // The drawing worker reports a RangeError as 'large' and not as 'broken'.
  if (!context) throw new RangeError();
  // Looked up at each use, since `reset` puts a new state in place of the old one.
  const stateOf = () => states.get(canvas) as FilterState;
  states.set(canvas, newState());
  // Covers the native property, which takes only strings, so that a function can be set and read
  // back.
  Object.defineProperty(context, 'filter', {
    get: () => stateOf().filter,
    set: (filter: Filter) => {
      stateOf().filter = filter;
    },
  });
  const { save, restore, drawImage } = context;
  context.save = () => {
    stateOf().saved.push(stateOf().filter);
    save.call(context);
  };
  context.restore = () => {
    // A restore without a save finds an empty stack and keeps the filter, just as the native call
    // then changes nothing.
    stateOf().filter = stateOf().saved.pop() ?? stateOf().filter;
    restore.call(context);
  };
  context.drawImage = (image: OffscreenCanvas | ImageBitmap, ...place: number[]) => {
    const { filter } = stateOf();
    if (filter === 'none') return drawImage.apply(context, [image, ...place] as never);
    // The long form names a part of the image first. Those four numbers are cut off `place`, which
    // leaves the target; otherwise the whole image is the part.
    const [x, y, w, h] = place.length > 4 ? (place.splice(0, 4) as Box) : ([0, 0, image.width, image.height] as Box);
    // The filtered copy begins at 0, 0. For an image of 100 by 50 drawn at 5, 6 the numbers become
    // 0, 0, 100, 50, 5, 6, 100, 50. Where `place` already has a size, the slice drops the surplus
    // `w, h`.
    drawImage.apply(context, [filtered(image, filter, [x, y, w, h]), 0, 0, w, h, ...place, w, h].slice(0, 9) as never);
  };
  for (const name of ['fill', 'fillRect', 'fillText', 'stroke', 'strokeText'] as const) {
    const draw = context[name] as (...place: unknown[]) => void;
    context[name] = (...place: unknown[]) => {
      const { filter } = stateOf();
      if (filter === 'none') return draw.apply(context, place);
      // Put back after drawing, or the next call would filter a colour that is filtered already.
      const { fillStyle, strokeStyle } = context;
      context.fillStyle = filteredColour(fillStyle, filter);
      context.strokeStyle = filteredColour(strokeStyle, filter);
      draw.apply(context, place);
      Object.assign(context, { fillStyle, strokeStyle });
    };
  }
  return { canvas, context };
}

function filteredColour<Style>(style: Style, filter: Filter): Style | string {
  // A context gives an opaque colour back as six hex digits. Gradients, patterns and translucent
  // colours stay as they are.
  if (typeof style !== 'string' || !style.startsWith('#')) return style;
  // '#ff8000' becomes the pixel 255, 128, 0, 255.
  const pixel = Uint8ClampedArray.of(...[1, 3, 5].map((at) => Number.parseInt(style.slice(at, at + 2), 16)), 255);
  filter(pixel);
  return `rgb(${pixel.subarray(0, 3)})`;
}

type Box = [x: number, y: number, width: number, height: number];

function filtered(image: OffscreenCanvas | ImageBitmap, filter: Filter, part: Box): OffscreenCanvas {
  const state = states.get(image);
  // Filters are compared by identity, which works because `PixelFilters` returns one function per
  // map. A bitmap has no state here and is filtered each time.
  if (state?.last?.filter === filter && state.last.part === String(part)) return state.last.canvas;
  const [x, y, width, height] = part;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new RangeError();
  context.drawImage(image, -x, -y);
  const pixels = context.getImageData(0, 0, width, height);
  filter(pixels.data);
  context.putImageData(pixels, 0, 0);
  if (state) state.last = { filter, part: String(part), canvas };
  return canvas;
}

export class WorkerCanvases {
  create = createCanvas;

  reset({ canvas }: { canvas: OffscreenCanvas }, width: number, height: number): void {
    // Setting the size clears the native context, so the filter and its stack must go too, and
    // with them the copy made from the old pixels.
    states.set(canvas, newState());
    canvas.width = width;
    canvas.height = height;
  }

  destroy({ canvas }: { canvas: OffscreenCanvas }): void {
    canvas.width = canvas.height = 0;
  }
}

export class PixelFilters {
  #known = new Map<unknown, Filter>();

  addFilter(maps: Table[] | null): FilterState['filter'] {
    if (!maps) return 'none';
    // A single table serves all three colours.
    const [red = [], green = red, blue = red] = maps;
    return this.#once(maps, (pixels, at) => {
      pixels[at] = red[pixels[at] ?? 0] ?? 0;
      pixels[at + 1] = green[pixels[at + 1] ?? 0] ?? 0;
      pixels[at + 2] = blue[pixels[at + 2] ?? 0] ?? 0;
    });
  }

  addAlphaFilter(map: Table): Filter {
    return this.#once(map, (pixels, at) => {
      pixels[at + 3] = map[pixels[at + 3] ?? 0] ?? 0;
    });
  }

  addLuminosityFilter(map?: Table): Filter {
    return this.#once(map, (pixels, at) => {
      // Pure green, 0, 255, 0, gives 150. The colours stay; only the fourth byte is written.
      const light = Math.round(0.3 * (pixels[at] ?? 0) + 0.59 * (pixels[at + 1] ?? 0) + 0.11 * (pixels[at + 2] ?? 0));
      pixels[at + 3] = map ? (map[light] ?? 0) : light;
    });
  }

  addHCMFilter = () => 'none';
  destroy(): void {}

  /** The same function for the same map, by which a filtered mask is known again. */
  #once(map: unknown, change: (pixels: Uint8ClampedArray, at: number) => void): Filter {
    // Without a map the key is undefined, which a Map accepts, so that filter is made only once
    // too.
    const known = this.#known.get(map);
    if (known) return known;
    const filter: Filter = (pixels) => {
      for (let at = 0; at < pixels.length; at += 4) change(pixels, at);
    };
    this.#known.set(map, filter);
    return filter;
  }
}

import { EventEmitter, once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { getRequestListener } from '@hono/node-server';
import { Control, ECHO_PATH } from './control/Control';
import { noteSecretUse } from './domain/storedSecrets';
import type { Area } from './http/api';
import { createApp } from './http/createApp';
import { Connections } from './im/Connections';
import { IM_PATH, ImServer } from './im/ImServer';
import { OUTSIDE_SERVICES } from './outsideServices';
import { prepareSampleData } from './sample/sampleData';
import type { Service } from './service';
import { canPlayProvider, switchSso } from './sso/provider';
import { lockFolder } from './store/folderLock';
import { Store } from './store/Store';

/** Longer than clients keep an idle connection, so that none is closed just as a request sets out on it. */
const KEEP_ALIVE_MS = 15 * 60_000;

export interface ServiceOptions {
  /** A free one by default. */
  port?: number;
  host?: string;
  /** Without one, everything is kept in memory. */
  dataFolder?: string;
  /** Adds the calls under "/__control/". */
  control?: boolean;
  /** Announces the sample identity provider, or withdraws it from a data folder that had it. */
  sso?: boolean;
  /** The built page. Without one, only the interface is served. */
  pageFolder?: string;
  /** Whether a new state is filled with the sample data; it is by default. */
  sample?: boolean;
  /** Routes beyond the built-in ones, for a test that plays a service of its own. */
  areas?: Area[];
  log?: (line: string) => void;
}

export interface RunningService {
  origin: string;
  /** The state, for the domain functions. */
  service: Service;
  close(): Promise<void>;
}

/** Starts the page, the REST interface, the IM server and the object store on one port. */
export async function startService(options: ServiceOptions = {}): Promise<RunningService> {
  const lock = options.dataFolder === undefined ? undefined : await lockFolder(options.dataFolder);
  try {
    const running = await serve(options);
    lock?.announce(running.origin);
    return { ...running, close: () => running.close().finally(lock?.release) };
  } catch (error) {
    lock?.release();
    throw error;
  }
}

async function serve(options: ServiceOptions): Promise<RunningService> {
  const { port = 0, host = '127.0.0.1', sample = true, log = console.error } = options;
  const fill = sample ? await prepareSampleData() : () => {};
  const store = new Store(options.dataFolder, log);
  const service: Service = { store, connections: new Connections(), events: new EventEmitter(), log };
  service.events.on('sent', (message) => noteSecretUse(service, message));
  const outside = outsideRunner(service);

  function startAfresh(): void {
    fill(service);
    if (sample) for (const { addSamples } of OUTSIDE_SERVICES) addSamples?.(service);
    store.save();
  }
  function reset(): void {
    outside.stop();
    store.clear();
    if (options.sso) switchSso(service, true);
    startAfresh();
    outside.start();
  }
  if (store.isNew) startAfresh();
  if (options.sso && !canPlayProvider(service)) throw new Error('The identity provider needs the sample data.');
  if (options.sso !== undefined) switchSso(service, options.sso);

  const im = new ImServer(service);
  const control = options.control ? new Control(im, reset) : undefined;
  const app = createApp(service, { pageFolder: options.pageFolder, control, areas: options.areas });
  // Tests run the service in their own process, whose `Request` and `Response` must stay what they are.
  const server = createServer(getRequestListener(app.fetch, { overrideGlobalObjects: false }));
  server.keepAliveTimeout = KEEP_ALIVE_MS;
  const closeServer = trackConnections(server);

  server.on('upgrade', (request, transport, head) => {
    const [path] = (request.url ?? '').split('?');
    transport.on('error', () => transport.destroy());
    if (path === IM_PATH) im.upgrade(request, transport, head);
    else if (path === ECHO_PATH && control) control.upgradeToEcho(request, transport, head);
    else transport.destroy();
  });

  try {
    await once(server.listen(port, host), 'listening');
  } catch (error) {
    store.close();
    throw error;
  }
  im.start();
  outside.start();

  return {
    origin: originOf(server.address() as AddressInfo),
    service,
    async close() {
      outside.stop();
      im.stop();
      control?.close();
      await closeServer();
      store.close();
    },
  };
}

function outsideRunner(service: Service) {
  const stops: (() => void)[] = [];
  return {
    start() {
      for (const { start } of OUTSIDE_SERVICES) if (start) stops.push(start(service));
    },
    stop() {
      for (const stop of stops.splice(0)) stop();
    },
  };
}

/** Returns a way to close the server that doesn't wait for open sockets, upgraded ones included. */
function trackConnections(server: Server): () => Promise<void> {
  const sockets = new Set<Socket>();
  server.on('connection', (socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
  });
  return () =>
    new Promise((resolve) => {
      server.close(() => resolve());
      for (const socket of sockets) socket.destroy();
    });
}

function originOf({ address, family, port }: AddressInfo): string {
  if (['0.0.0.0', '::'].includes(address)) return `http://127.0.0.1:${port}`;
  return `http://${family === 'IPv6' ? `[${address}]` : address}:${port}`;
}

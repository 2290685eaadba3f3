import { WebSocket } from 'ws';
import { ConnectStatus } from '../connectManager';
import { ImClient, type ImClientOptions } from '../ImClient';

interface Login {
  uid: string;
  token: string;
  deviceFlag: number;
}

/** A real socket in Node. Like a browser's, it hands over each frame in a task of its own. */
export function createNodeSocket(address: string): WebSocket {
  return new WebSocket(address, { allowSynchronousEvents: false });
}

/** A client for a real IM server, not yet connected. */
export function createLiveIm(address: string, { uid, token, deviceFlag }: Login, options?: ImClientOptions): ImClient {
  const im = new ImClient({ createSocket: createNodeSocket, ...options });
  Object.assign(im.config, { uid, token, deviceFlag });
  im.config.provider.connectAddrCallback = (deliver) => deliver(address);
  return im;
}

/** Resolves with the reason code of the next report of that status. */
export function nextStatus(im: ImClient, wanted: ConnectStatus): Promise<number | undefined> {
  return new Promise((resolve) => {
    const stop = im.connectManager.addConnectStatusListener((status, reasonCode) => {
      if (status !== wanted) return;
      stop();
      resolve(reasonCode);
    });
  });
}

export async function connectLiveIm(im: ImClient): Promise<void> {
  const connected = nextStatus(im, ConnectStatus.connected);
  im.connect();
  await connected;
}

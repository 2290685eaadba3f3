import { once } from 'node:events';
import { WebSocket } from 'ws';
import type { CommandFrame, JsonObject, SendackFrame, ServerFrame } from '@/imClient/frames';
import type { TestSession } from './testService';

type FrameOf<Kind> = Extract<ServerFrame, { t: Kind }>;

let sent = 0;

/** A bare socket that speaks the IM protocol and keeps every frame, for tests of the server itself. */
export async function openTestSocket(imUrl: string, session: Omit<TestSession, 'name'>) {
  const socket = new WebSocket(imUrl);
  const frames: ServerFrame[] = [];
  const closed = new Promise<void>((resolve) => socket.on('close', () => resolve()));
  socket.on('message', (data) => frames.push(JSON.parse(String(data))));
  await once(socket, 'open');

  const write = (frame: unknown) => socket.send(JSON.stringify(frame));
  const all = <Kind extends ServerFrame['t']>(kind: Kind) =>
    frames.filter((frame): frame is FrameOf<Kind> => frame.t === kind);

  /** Sends a frame and waits for the first one of that kind to follow. */
  function ask<Kind extends ServerFrame['t']>(frame: unknown, kind: Kind): Promise<FrameOf<Kind>> {
    return new Promise((resolve) => {
      socket.on('message', function listener() {
        const last = frames.at(-1);
        if (last?.t !== kind) return;
        socket.off('message', listener);
        resolve(last as FrameOf<Kind>);
      });
      write(frame);
    });
  }

  /** Waits until all that the server has sent so far is here. */
  const settle = () => ask({ t: 'ping' }, 'pong');

  const { reasonCode } = await ask({ t: 'connect', ...session }, 'connack');
  return {
    reasonCode,
    closed,
    write,
    all,
    settle,
    close: () => socket.close(),
    send(
      channelId: string,
      channelType: number,
      payload: unknown,
      clientMsgNo = `test-${++sent}`,
    ): Promise<SendackFrame> {
      return ask({ t: 'send', clientSeq: sent, clientMsgNo, channelId, channelType, setting: 0, payload }, 'sendack');
    },
    async messages() {
      await settle();
      return all('message');
    },
    async commands(cmd: string): Promise<CommandFrame[]> {
      await settle();
      return all('command').filter((frame) => frame.cmd === cmd);
    },
  };
}

export const text = (content: string, more?: JsonObject): JsonObject => ({ type: 1, content, ...more });

import { DeviceFlag, type JsonObject } from '@/imClient/frames';
import type { SeenRequest } from '../control/Control';
import type { Fault } from '../control/Faults';
import { startLogin } from '../domain/logins';
import { postMany } from '../domain/posting';
import { enterRoom } from '../domain/rooms';
import { getUser } from '../domain/users';
import { prohibitWord } from '../domain/vocabulary';
import { imAddress } from '../im/ImServer';
import { ContentType } from '../im/protocol';
import { type ServiceOptions, startService } from '../startService';

export interface TestSession {
  uid: string;
  token: string;
  name: string;
  deviceFlag: number;
  /** Sent as "X-Space-Id" by `call`. */
  spaceId?: string;
}

interface MessageTarget {
  from: string;
  channel_id: string;
  channel_type: number;
}

export interface ControlMessage extends MessageTarget {
  payload: JsonObject;
  client_msg_no?: string;
  setting?: number;
  /** Seconds. */
  timestamp?: number;
  no_persist?: number;
  /** Later chunks with the same number share the first one's id and sequence. */
  stream_no?: string;
  stream_seq?: number;
  stream_flag?: number;
}

export interface ControlCommand {
  to: string | string[];
  cmd: string;
  param?: JsonObject;
  channel_id?: string;
  channel_type?: number;
  from_uid?: string;
}

interface ControlMail {
  to: string;
  from: string;
  subject?: string;
  text?: string;
  html?: string;
  /** The contents are base64. */
  attachments?: { filename: string; contentType: string; content: string }[];
  junk?: boolean;
  count?: number;
}

interface ControlSummary {
  /** Between two steps of what is written, of which a report has fifteen; 200 by default. */
  paceMs?: number;
  hold?: boolean;
  step?: boolean;
  failNext?: boolean;
  cutStreamAfter?: number;
  /** True for all that are open. */
  errorOnStreams?: true | { task_id: number; scope?: 'personal' | 'team' };
  samplePeopleAnswer?: boolean;
  capabilities?: JsonObject;
  forgetSessions?: boolean;
}

/** A call that was answered with a status outside 200 to 299. */
class CallFailure extends Error {
  readonly status: number;
  readonly code: string | undefined;

  constructor(call: string, status: number, body: string) {
    super(`${call} answered ${status}: ${body}`);
    this.status = status;
    this.code = /"code":"([^"]+)"/.exec(body)?.[1];
  }
}

export type TestService = Awaited<ReturnType<typeof startTestService>>;

/** The local service in this process, on a free port, with the sample data and the control calls. */
export async function startTestService(options: ServiceOptions = {}) {
  const { origin, service, close } = await startService({ control: true, ...options });

  async function request<T>(
    method: string,
    path: string,
    body?: unknown,
    session?: Partial<TestSession> | null,
  ): Promise<T> {
    const response = await fetch(origin + path, {
      method,
      headers: {
        'content-type': 'application/json',
        ...(session?.token && { token: session.token }),
        ...(session?.spaceId && { 'x-space-id': session.spaceId }),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    const text = await response.text();
    if (!response.ok) throw new CallFailure(`${method} ${path}`, response.status, text);
    return text ? JSON.parse(text) : (undefined as T);
  }

  async function control(name: string, body: unknown): Promise<void> {
    await request('POST', `/__control/${name}`, body);
  }

  return {
    origin,
    /** The base address of the REST interface, with its closing slash. */
    apiUrl: `${origin}/v1/`,
    imUrl: imAddress(origin),
    /** The state, for arranging with the domain functions what no call can. */
    service,
    close,

    /** Back to the sample data. All tokens end, and all IM connections break. */
    reset: () => control('reset', {}),
    fault: (fault: Fault) => control('fault', fault),
    /** The requests seen whose path after "/v1/" starts so, oldest first. */
    requests: (path = '') => request<SeenRequest[]>('GET', `/__control/requests?${new URLSearchParams({ path })}`),
    /** A field given as null is left out of the configuration. */
    appconfig: (fields: JsonObject) => control('appconfig', fields),
    message: (message: ControlMessage) =>
      request<{ message_id: string; message_seq: number; client_msg_no: string }>(
        'POST',
        '/__control/message',
        message,
      ),
    /** Stores `count` texts, in which "{n}" counts from 1. */
    messages: (texts: MessageTarget & { count: number; text: string }) => control('messages', texts),
    /** The message's sender edits it. */
    edit: (message_id: string, payload: JsonObject) => control('edit', { message_id, payload }),
    /** Posts a file of these bytes, or of `bytes` bytes that repeat `fill`. `path` is where faults and the log find it. */
    file: (
      file: MessageTarget & { name: string; base64?: string; fill?: string; bytes?: number; declaredSize?: number },
    ) => request<{ message_id: string; path: string }>('POST', '/__control/file', file),
    command: (command: ControlCommand) => control('command', command),
    im: (action: 'stop' | 'start' | 'kick', uid?: string) => control('im', { action, uid }),
    /** Changes who may read a document, beside its owner, or deletes it. */
    document: (change: { doc_id: string; readers?: string[]; deleted?: boolean }) => control('document', change),
    /** Silences a bot, sets its master switch for cards, changes fields of its agent's card or takes the agent away. */
    bot: (uid: string, change: { answers?: boolean; card_enabled?: boolean; agent_card?: JsonObject | false }) =>
      control('bot', { uid, ...change }),
    /** Adds the members "Person 1" ("person-1") and so on; with `chat_with`, each has written once to that user. */
    populate: (crowd: { space_id: string; people: number; chat_with?: string; group_no?: string }) =>
      request<{ uids: string[] }>('POST', '/__control/populate', crowd),
    /** Lets somebody without a connection count as online, or as gone since `last_offline` (seconds). */
    presence: (change: { uid: string; online: boolean; last_offline?: number }) => control('presence', change),
    /** `from` asks `to` for friendship, or `to` accepts that request. */
    friend: (from: string, to: string, action: 'ask' | 'accept', remark?: string) =>
      control('friend', { from, to, action, remark }),
    /** Queues what the recogniser says next, or changes its configuration, its terms or users' local servers. */
    voice: (change: { say?: string[]; config?: JsonObject; document?: string; local_config?: JsonObject }) =>
      control('voice', change),
    /** The feedback received, and the text fields of the last transcription. */
    voiceReceived: () => request<{ feedback: JsonObject[]; transcription?: JsonObject }>('GET', '/__control/voice'),
    /** Adds that many plugins to Acme's market, listed there or, if asked for, still under review. */
    fillMarket: (crowd: { type: string; count: number; owner: string; state?: 'published' | 'pending' }) =>
      request<{ ids: string[] }>('POST', '/__control/market/fill', crowd),
    /** While Skein is off, nothing can be installed there. */
    skein: (on: boolean) => control('skein', { on }),
    /** Lets mail arrive in a mailbox of this service; "{n}" in the subject counts from 1. */
    mail: (mail: ControlMail) => request<{ ids: string[] }>('POST', '/__control/mail', mail),
    /** Plays the bot that asks for a mailbox: it starts a request, or its last one is denied or expires. */
    mailAuth: (play: {
      action: 'start' | 'deny' | 'expire';
      bot: string;
      space_id?: string;
      mailbox?: string;
      code?: string;
      exchangeMs?: number;
    }) => request<{ code: string; link: string }>('POST', '/__control/mail-auth', play),
    /** Changes the pace and the luck of the summary service: see docs/service.md. */
    summary: (change: ControlSummary) => control('summary', change),
    /** Fills the list with tasks on which nothing works. */
    summaryTasks: (crowd: { uid: string; count: number; status?: number; space_id?: string }) =>
      request<{ task_ids: number[] }>('POST', '/__control/summary/tasks', crowd),
    /** The creator shares a summary with a chat, by default with its own text. */
    summaryShare: (share: { task_id: number; channel_id: string; channel_type: number; content?: string }) =>
      request<{ share_id: string; message_id: string }>('POST', '/__control/summary/share', share),
    /** A schedule is due now. */
    runSchedule: (schedule_id: number) => control('summary/run-schedule', { schedule_id }),
    /** Adds that many documents, "Document 1" and so on. */
    addDocuments: (crowd: { owner: string; space_id: string; count: number }) => control('summary/documents', crowd),
    /** Announces the sample identity provider. */
    sso: (on = true) => control('sso', { on }),
    /** Plays a user's phone on a QR code, by default the newest one. */
    qr: (action: 'scan' | 'confirm' | 'expire', uid?: string, qrcode?: string) =>
      control('qr', { action, uid, qrcode }),
    /** The code last sent to an e-mail address or a phone number. */
    sentCode: async (to: string) =>
      (await request<{ code: string }>('GET', `/__control/code?${new URLSearchParams({ to })}`)).code,

    /** A new login. It skips the password, whose check is slow on purpose, and leaves no request in the log. */
    async signIn(user: string, deviceFlag: number = DeviceFlag.browser): Promise<TestSession> {
      const { uid, token, name } = startLogin(service, getUser(service, user), deviceFlag);
      return { uid, token, name, deviceFlag };
    },

    /** A REST call with a path after "/v1/". Resolves to the reply's JSON; rejects with a `CallFailure`. */
    call: <T = JsonObject>(
      session: Pick<TestSession, 'token' | 'spaceId'> | null,
      method: string,
      path: string,
      body?: unknown,
    ) => request<T>(method, `/v1/${path.replace(/^\//, '')}`, body, session),

    /** The same below another root, such as "/market/api/v1/", with the whole path. */
    callAt: <T = JsonObject>(
      session: Pick<TestSession, 'token' | 'spaceId'> | null,
      method: string,
      path: string,
      body?: unknown,
    ) => request<T>(method, path, body, session),

    /** Stores many messages at once, by default the texts "Message 1" to "Message <count>". Those connected get them. */
    seedMessages(seed: MessageTarget & { count: number; payload?: (number: number) => JsonObject }): void {
      const { from, count, payload = (number) => ({ type: ContentType.text, content: `Message ${number}` }) } = seed;
      const room = enterRoom(service, from, { id: seed.channel_id, type: seed.channel_type });
      postMany(service, room, { fromUid: from, count, payload });
    },

    prohibitWord: (word: string) => prohibitWord(service, word),
  };
}

/*
 * Registers the read routes below agent-cards/:uid. They share one helper, which looks up the bot
 * for the calling user before anything is read and wraps the result in the envelope.
 */
import { agentCardRecord, agentFileRecord, agents } from '../domain/agentCards';
import { getOwnBot } from '../domain/botSettings';
import type { Api, Call } from '../http/api';

/** For the bot's creator. Unlike the other areas, this one answers in an envelope. */
export function agentCardRoutes(api: Api): void {
  function get(path: string, read: (uid: string, call: Call) => unknown): void {
    api.get(`agent-cards/:uid${path}`, (call) => {
      // The readers get the uid of the bot that was found, not the raw path parameter.
      const { uid } = getOwnBot(call.service, call.param('uid'), call.uid);
      return { code: 0, message: 'ok', data: read(uid, call) };
    });
  }

  get('', (uid, { service }) => agentCardRecord(service, uid));
  get('/report-status', (uid, { service }) => ({ reported: agents(service).has(uid) }));
  get('/files/:name', (uid, { service, param }) => agentFileRecord(service, uid, param('name')));
}

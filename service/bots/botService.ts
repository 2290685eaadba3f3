/*
 * Ties the bots to the service: it starts them listening, takes what users submit on their cards,
 * fills in their sample users and offers a control route for tests. The same map of uids feeds all
 * but the last, which works on any robot user.
 */
import { agents, reportAgent } from '../domain/agentCards';
import { switchAllCards } from '../domain/botSettings';
import { invalid } from '../domain/Refusal';
import { getUser, users } from '../domain/users';
import { withMailSetup } from '../mail/setupPrompt';
import type { OutsideService } from '../outsideService';
import { SAMPLE_APPS, SAMPLE_BOT, WORKSHOP } from '../sample/sampleIds';
import type { Bot } from './bot';
import { takeCardAction } from './cardActions';
import { echoApp } from './echoApp';
import { silencedBots, startBots } from './engine';
import { helper } from './helper';
import { pilot } from './pilot';

/** The bots that answer, by their uid. */
const BOTS = new Map<string, Bot>([
  [SAMPLE_BOT, helper],
  [WORKSHOP.pilot, pilot],
  ...Object.values(SAMPLE_APPS).map((uid) => [uid, echoApp] as const),
]);

export const botService: OutsideService = {
  // Each bot is wrapped together with its uid for answering questions; the card route above the
  // samples takes the bots from the map unwrapped.
  start: (service) =>
    startBots(service, new Map([...BOTS].map(([uid, bot]) => [uid, withMailSetup(service, uid, bot)]))),

  routes(api) {
    api.post('message/card/action', (call) => takeCardAction(call, BOTS));
  },

  addSamples(service) {
    for (const [uid, { commands }] of BOTS) Object.assign(getUser(service, uid), { commands, seemsOnline: true });
  },

  controlRoutes(api) {
    api.site.post('__control/bot', ({ service, body }) => {
      const uid = body.text('uid');
      if (!users(service).get(uid)?.robot) throw invalid('uid');
      // Without answers in the body, the bot stays as silent or talkative as it was.
      if (body.optionalFlag('answers') === 0) silencedBots(service).set(uid, true);
      else if (body.has('answers')) silencedBots(service).delete(uid);
      if (body.has('card_enabled')) switchAllCards(service, uid, body.optionalFlag('card_enabled') === 1);
      // An explicit false withdraws the agent card, so it must be tested before the branch that
      // expects an object.
      if (body.all.agent_card === false) agents(service).delete(uid);
      else if (body.has('agent_card')) reportAgent(service, uid, body.record('agent_card'));
    });
  },
};

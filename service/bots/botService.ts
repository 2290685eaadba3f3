import { invalid } from '../domain/Refusal';
import { getUser } from '../domain/users';
import type { OutsideService } from '../outsideService';
import { SAMPLE_BOT } from '../sample/sampleIds';
import type { Bot } from './bot';
import { silencedBots, startBots } from './engine';
import { helper } from './helper';

/** The bots that answer, by their uid. */
const BOTS = new Map<string, Bot>([[SAMPLE_BOT, helper]]);

export const botService: OutsideService = {
  start: (service) => startBots(service, BOTS),

  addSamples(service) {
    for (const [uid, { commands }] of BOTS) getUser(service, uid).commands = commands;
  },

  controlRoutes(api) {
    api.site.post('__control/bot', ({ service, body }) => {
      const uid = body.text('uid');
      if (!BOTS.has(uid)) throw invalid('uid');
      if (body.optionalFlag('answers') === 0) silencedBots(service).set(uid, true);
      else silencedBots(service).delete(uid);
    });
  },
};

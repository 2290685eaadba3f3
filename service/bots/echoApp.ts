import type { Bot } from './bot';

/** Every sample app: enough to see that its chat is open both ways. */
export const echoApp: Bot = {
  commands: [],
  async answer({ text }, voice) {
    voice.say(`You said: ${text}`);
  },
};

/*
 * Looks up the first word of a message in a table of commands and runs the entry found, which
 * sends a card; other text gets the list of commands. A submitted card goes straight to
 * receivedCard and does not pass through the table.
 */
import type { Bot, Voice } from './bot';
import { accessCard, formCard, inKilnLook, progressCard, receivedCard, STEPS, tableCard } from './pilotCards';

const STEP_MS = 1000;

const COMMANDS: { command: string; description: string; run(voice: Voice): unknown }[] = [
  { command: '/form', description: 'Ask for a new task', run: (voice) => voice.sendCard('interaction', formCard()) },
  { command: '/table', description: 'List the deploys', run: (voice) => voice.sendCard('display', tableCard()) },
  {
    command: '/access',
    description: 'Show a request for a document',
    run: (voice) => voice.sendCard('interaction', inKilnLook(accessCard())),
  },
  { command: '/progress', description: 'Work through three steps', run: reportProgress },
];

/** Answers with cards, and turns a card that comes back into a receipt. */
export const pilot: Bot = {
  commands: COMMANDS.map(({ command, description }) => ({ command, description })),
  answerCard: receivedCard,
  async answer({ text }, voice) {
    // The whole first word must match: "/form now" finds "/form", "/formal" finds nothing.
    const asked = COMMANDS.find(({ command }) => command === text.split(/\s/, 1)[0]);
    // Awaited for the progress command, which goes on for seconds: its failure must reach the
    // caller of answer.
    if (asked) await asked.run(voice);
    else voice.say(`I know ${COMMANDS.map(({ command }) => `\`${command}\``).join(', ')}.`);
  },
};

/**
 * Sends one card and edits it in place. With three steps there are three edits, a second apart,
 * and the last shows them finished.
 */
async function reportProgress(voice: Voice): Promise<void> {
  const edit = voice.sendCard('reasoning', progressCard(0));
  for (let done = 1; done <= STEPS.length; done++) {
    await voice.pause(STEP_MS);
    edit(progressCard(done));
  }
}

/*
 * Builds an answer from the question's text alone: a known command gets its own reply, and other
 * text comes back quoted with a count of its words. The answer is made whole, as one Markdown
 * string, and then handed to the voice to be streamed. Voice calls throw once the answer is called
 * off, and nothing here catches that, so it ends the answer.
 */
import type { Bot } from './bot';

const THINKING_MS = 600;
const LONG_ANSWER_LENGTH = 10_000;
const MAX_QUOTED_LENGTH = 500;
const MAX_TABLE_ROWS = 12;

const COMMANDS = [
  { command: '/help', description: 'What I can do' },
  { command: '/echo', description: 'Repeat the text that follows' },
  { command: '/long', description: 'Write an answer of 10,000 characters' },
];

/** Knows nothing, and makes from the question alone an answer with all that a real one might hold. */
export const helper: Bot = {
  commands: COMMANDS,
  async answer({ text, inGroup }, voice) {
    voice.showTyping();
    await voice.pause(THINKING_MS);
    if (inGroup) {
      voice.say('Reading the question…');
      voice.say('Counting words…');
    }
    await voice.stream(answerTo(text));
  },
};

function answerTo(text: string): string {
  // The s flag lets the rest run over several lines. "/echo a b" gives "/echo" and "a b"; a bare
  // "/echo" leaves rest undefined and falls through to the help, as an unknown command does.
  // "/usr/bin" does not match and is counted as words.
  const [, command, rest] = /^(\/\w+)(?:\s+(.*))?$/s.exec(text) ?? [];
  if (command === '/echo' && rest) return rest;
  if (command === '/long') return longAnswer();
  return command || !text ? help() : wordReport(text);
}

function help(): string {
  const list = COMMANDS.map(({ command, description }) => `- \`${command}\`: ${description}`);
  return `Write me anything, and I count its words. I also know:\n\n${list.join('\n')}`;
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });

function wordReport(question: string): string {
  const words = [...segmenter.segment(question)]
    .filter(({ isWordLike }) => isWordLike)
    .map(({ segment }) => ({ word: segment, length: [...segment].length }));
  const letters = words.reduce((sum, { length }) => sum + length, 0);
  const characters = [...question];
  // Cut by code points, so that a surrogate pair at the edge is not split.
  const quoted = characters.slice(0, MAX_QUOTED_LENGTH).join('') + (characters.length > MAX_QUOTED_LENGTH ? '…' : '');
  const opening = `### You asked\n\n${quoted.replace(/^/gm, '> ')}`;
  // Without this return the mean below would divide by zero.
  if (words.length === 0) return `${opening}\n\nThere is no word in it to count.`;

  const rows = words.slice(0, MAX_TABLE_ROWS).map(({ word, length }) => `| ${word} | ${length} |`);
  if (words.length > MAX_TABLE_ROWS) rows.push('| … | |');
  // Rounding decides the sign in the formula: 3 letters in 2 words give exactly 1.5 and "=", but
  // 10 letters in 3 words give 3.33, and 3.33 * 3 is not 10.
  const mean = Number((letters / words.length).toFixed(2));
  return [
    opening,
    ['| Word | Length |', '| --- | ---: |', ...rows].join('\n'),
    `\`\`\`json\n${JSON.stringify({ words: words.length, letters }, null, 2)}\n\`\`\``,
    `$$\\bar{l} = \\frac{${letters}}{${words.length}} ${mean * words.length === letters ? '=' : '\\approx'} ${mean}$$`,
  ].join('\n\n');
}

function longAnswer(): string {
  const ending = '\n\nThat is the whole walk.';
  const room = LONG_ANSWER_LENGTH - ending.length;
  let text = '## A long walk';
  for (let day = 1; text.length + dayOfTheWalk(day).length < room; day++) text += dayOfTheWalk(day);
  // The ending has 25 characters, so room is 9,975 and the sum exactly 10,000. Days are added
  // whole, which keeps their code blocks closed, and filler takes up the rest. The slice is needed
  // when text is one short of room, as the two line breaks then overshoot it.
  return `${text}\n\n`.padEnd(room, 'And on we went. ').slice(0, room) + ending;
}

function dayOfTheWalk(day: number): string {
  // Remainders vary the days without chance, so the text is the same each time: day 1 has 17 km,
  // 470 m and water at kilometre 6.
  const [distance, climb] = [10 + ((day * 7) % 9), 300 + ((day * 170) % 700)];
  return `

### Day ${day}

We set off at first light and follow the ridge for **${distance} km**. The path climbs ${climb} m through pines, crosses a stream and comes out above the clouds, where the hut already has the kettle on.

- Water at kilometre ${Math.round(distance / 3)}
- Lunch on the *second* summit

\`\`\`ts
const hours = ${distance} / 5 + ${climb} / 600;
\`\`\``;
}

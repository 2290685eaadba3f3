/*
 * Runs the summariser's functions on small made-up chats and compares the Markdown and citations
 * they return. The fixtures feed real passages through `summarise`, and its output in turn becomes
 * input for `refine` and `summariseTeam`, so a change in scoring, numbering or quoting can show up
 * in tests further down. Many expected values follow from the order and number of the fixture
 * messages, so adding or moving a message means working them out again.
 */
import { describe, expect, it } from 'vitest';
import { refine } from './refine';
import { abstractOf, languageOfRequest, type Material, type SummaryText, summarise } from './summarise';
import { summariseTeam } from './teamSummary';

/**
 * `seq` starts at 10, so a message's number can't be mistaken for its place, which starts at 0, or
 * for its citation index, which starts at 1. The index fills the last digit of the minute, so at
 * most ten texts give valid times.
 */
function chat(name: string, ...texts: string[]): Material {
  const passages = texts.map((text, index) => ({
    text,
    sender: 'Bo',
    senderUid: 'bo',
    sentAt: `2026-01-05T09:0${index}:00.000Z`,
    seq: 10 + index,
  }));
  return { name, channel: { id: name.toLowerCase(), type: 2 }, passages };
}

const LAUNCH = chat(
  'Launch',
  'Morning!',
  'We agreed to ship the offline maps on Tuesday.',
  'Can you write the release notes for the maps?',
  'Who tells the press about the offline maps?',
  'Lunch?',
  'See you tomorrow.',
);
const NOTES = chat('Notes', 'The offline maps need 18 MB each.', 'Fine.');

/**
 * Materials are passed in order, and citations are numbered by that order first, then by place
 * within each material.
 */
const write = (request: string, ...material: Material[]) => summarise({ request, language: 'en-US', material });

describe('summarise', () => {
  it('quotes what fits the request under headings, each line with its citation', () => {
    const { title, content, citations, abstract } = write('offline maps', LAUNCH, NOTES);

    expect(title).toBe('Offline maps');
    // The blank lines between sections are dropped, which leaves the title first, then headings
    // and points.
    const [first, ...lines] = content.split('\n').filter(Boolean);
    expect(first).toBe('Offline maps');
    expect(lines.filter((line) => line.startsWith('## '))).toEqual(
      expect.arrayContaining(['## Decisions', '## Tasks', '## Questions']),
    );
    const points = lines.filter((line) => !line.startsWith('## '));
    // Launch has six passages and Notes two; two thirds of eight, rounded up, allows six points.
    expect(points.length).toBeLessThan(LAUNCH.passages.length + NOTES.passages.length);
    for (const point of points) {
      // A point that doesn't fit the pattern yields an empty quote and no marker. The lookup then
      // gives undefined, which isn't the empty string, so a malformed line fails instead of being
      // passed over.
      const [, quote = '', markers = ''] = /^- Bo: “(.+)” ((?:\[\d+\])+)$/.exec(point) ?? [];
      const [cited] = markers.matchAll(/\d+/g);
      // Only the first marker stands for the quoted message; a second one points to a message of
      // another chat with different words. Text and quote are equal here because every fixture
      // message is a single short line without Markdown.
      expect(citations.find(({ index }) => String(index) === cited?.[0])?.content).toBe(quote);
    }
    expect(abstract).toBe('Bo: “We agreed to ship the offline maps on Tuesday.”');
  });

  it('cites the neighbours of a message, and another chat that says the same', () => {
    const { content, citations } = write('offline maps', LAUNCH, NOTES);
    // This message and the first one in Notes share "offline" and "map", the plural being cut off.
    // Two shared words are just enough for support.
    const decision = citations.find(({ content }) => content.includes('agreed'));

    expect(decision).toMatchObject({ source: 'Launch', channel_id: 'launch', channel_type: 2, message_seq: 11 });
    // The message is second in its chat, so only one stands before it although up to two would be
    // taken.
    expect(decision?.context_before.map((message) => message.message_seq)).toEqual([10]);
    expect(decision?.context_after.map((message) => message.message_seq)).toEqual([12, 13]);
    const support = citations.find(({ source }) => source === 'Notes');
    expect(content).toContain(`on Tuesday.” [${decision?.index}][${support?.index}]`);
  });

  it('names the place in a document', () => {
    const passages = [{ text: 'Ascent first.', sender: 'Bo', senderUid: 'bo', sentAt: '2026-01-05T09:00:00Z', seq: 3 }];
    const { content, citations } = write('Brief', { name: 'Brief', document: { id: 'b', version: 1 }, passages });

    expect(content).toContain('- “Ascent first.” [1]');
    expect(citations[0]).toMatchObject({ document_id: 'b', document_version: 1, document_chunk: 3, channel_id: '' });
    expect(citations[0]).not.toHaveProperty('message_seq');
  });

  // Each row is a chat's only message, and two thirds of one rounds up to one, so it is quoted
  // whatever its score.
  it.each([
    ['**Bold** and [a link](https://x.test)', 'Bold and a link'],
    ['see [1] and [P2], not [a]', 'see (1) and (P2), not [a]'],
    ['<script>alert(1)</script>', '\\<script>alert(1)\\</script>'],
    ['Like this:\n\n```\ncode that is much longer than the words\n```', 'Like this:'],
    ['| a | b |\n| --- | --- |\nBoth are fine', 'Both are fine'],
    ['```\nonly code\n```', 'only code'],
  ])('quotes %j without effect on the text around it', (text, quote) => {
    // The request "x" is too short to count as a subject word, so it favours no line of the text.
    expect(write('x', chat('A', text)).content).toContain(`“${quote}”`);
  });

  it('takes no time over a hostile message', () => {
    // An unclosed fence, unclosed brackets, unfinished links and a long run of blanks make a
    // pattern try many ways to match before it gives up. The "!" added below ends each run with
    // another character, so the blank text isn't empty once trimmed.
    const texts = ['```\n'.padEnd(100_000, '\n'), '['.repeat(100_000), '[a]('.repeat(25_000), ' '.repeat(100_000)];
    const start = performance.now();
    write('x', chat('A', ...texts.map((text) => `${text}!`)));
    expect(performance.now() - start).toBeLessThan(1000);
  });

  it('writes its own words in the language of the request', () => {
    expect(languageOfRequest('总结 launch', 'en-US')).toBe('zh-CN');
    expect(languageOfRequest('Launch', 'zh-CN')).toBe('en-US');
    // A question mark is no letter of any script, so the second argument decides; in the two cases
    // above it is overruled.
    expect(languageOfRequest('?', 'zh-CN')).toBe('zh-CN');
    // The request shares no words with the English chat, so the decision gets its place without
    // any points for the subject.
    expect(summarise({ request: '离线地图', language: 'zh-CN', material: [LAUNCH] }).content).toContain('## 决定');
  });
});

describe('refine', () => {
  // Five messages give four citations, as two thirds of five rounds up to four, so the markers [1]
  // to [4] used below all exist. Only the indexes matter; the colours in `content` need not match
  // the cited messages. The heading inside the fence must stay part of its block.
  const before: SummaryText = {
    title: 'Maps',
    abstract: '',
    content: [
      'Maps',
      '## One',
      '- red [1]\n- green [2]',
      '## Two',
      '- blue [3]',
      'Loose words.\n\n```\n## no heading\n```',
    ].join('\n\n'),
    citations: write('x', chat('A', 'red', 'green', 'blue', 'grey', 'pink')).citations,
    team_citations: [],
  };

  it('halves the points, and drops the citations that went with them', () => {
    // Half of four points is two, and the first point of each section is taken before any second
    // one, so [1] and [3] remain.
    const long = { ...before, content: 'Maps\n\n## One\n\n- red [1]\n- green [2]\n\n## Two\n\n- blue [3]\n- grey [4]' };
    const { content, citations } = refine(long, 'Make it shorter', 'en-US');
    expect(content).toBe(
      'Maps\n\n## One\n\n- red [1]\n\n## Two\n\n- blue [3]\n\n## Adjusted to feedback\n\n- Make it shorter',
    );
    expect(citations.map(({ index }) => index)).toEqual([1, 3]);
  });

  it('puts first what the feedback names, and keeps earlier feedback', () => {
    // The inner call moves green above red, and the outer one starts from that text, so the order
    // survives while section Two moves up. The earlier closing section is taken out by its heading
    // and its point joined to the new one, so there is still one such section.
    const { content } = refine(refine(before, 'more on green', 'en-US'), 'and blue', 'en-US');
    expect(content).toBe(
      [
        'Maps',
        '## Two',
        '- blue [3]',
        'Loose words.',
        '```\n## no heading\n```',
        '## One',
        '- green [2]\n- red [1]',
        '## Adjusted to feedback',
        '- more on green\n- and blue',
      ].join('\n\n'),
    );
  });
});

it('puts the reports of a team side by side, without what they cite', () => {
  // Ann's markers are backed by citations and vanish. Bo cites nothing, so his "[1]" is no marker;
  // quoting turns it into "(1)". Chen's empty text still gets a point and a number.
  const { content, citations, team_citations } = summariseTeam('Week', 'en-US', [
    { userId: 'ann', userName: 'Ann', ...write('offline maps', LAUNCH) },
    { userId: 'bo', userName: 'Bo', content: 'I took `items[1]` and rested.', citations: [] },
    { userId: 'chen', userName: '陈晨', content: '', citations: [] },
  ]);
  expect(content).toContain('## Ann\n\n- Bo: “We agreed to ship the offline maps on Tuesday.” [P1]\n');
  expect(content).toContain('## Bo\n\n- I took items(1) and rested. [P2]');
  expect(content).toContain('## 陈晨\n\n- An empty report [P3]');
  expect(content).not.toMatch(/\[\d+\]/);
  expect(citations).toEqual([]);
  expect(team_citations.map(({ user_id }) => user_id)).toEqual(['ann', 'bo', 'chen']);
  expect(abstractOf(content)).toBe('Bo: “We agreed to ship the offline maps on Tuesday.”');
});

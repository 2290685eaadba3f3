import { groupRoom } from '../domain/rooms';
import { nowInSeconds } from '../domain/time';
import type { Service } from '../service';
import { textFile } from './attachments';
import { pdf, wordDocument, workbook } from './officeFiles';
import { SAMPLE_GROUPS, SAMPLE_SPACES } from './sampleIds';
import { addGroup, markRead, play } from './script';

const HOURS_AGO = 24 * 60;

const GUIDE = textFile(
  'guide.md',
  'text/markdown',
  [
    '# Field guide',
    'What a new colleague should know before the first outing.',
    '## Pace',
    '| Ground | km/h |\n| --- | ---: |\n| Gravel | 5 |\n| Meadow | 4 |\n| Scree | 2 |',
    'Over $n$ stretches of length $s_i$ the hours add up:',
    '$$\nT = \\sum_{i=1}^{n} \\frac{s_i}{v_i}\n$$',
    '## Fixes',
    '- The compass no longer spins in tunnels.\n- Huts keep their names when the language changes.',
    '## The **card**',
    'It names the distance first and the ascent second.',
    '### On paper',
    'Fold it twice, with the legend outside.',
    '## Fixes',
    'The second round: ferries are no longer counted as very fast swimming.',
  ].map((block) => `${block}\n`),
);

const CHAPTERS = ['Packing', 'Weather', 'Huts', 'Emergencies'];
const HANDBOOK = pdf(
  'handbook.pdf',
  Array.from({ length: 12 }, (_, index) => ({
    chapter: index % 3 === 0 ? CHAPTERS[index / 3] : undefined,
    lines: [`Leaf ${index + 1} of the handbook`, 'Tell somebody where you are going.', 'Turn back while it is light.'],
  })),
);

const VALLEYS = ['Alder Vale', 'Birch Hollow', 'Cold Spring', 'Deer Pass', 'Elm Saddle'];
export const ROUTES = workbook('routes.xlsx', {
  Routes: [
    ['No.', 'From', 'To', 'Kilometres', 'Ascent'],
    ...Array.from({ length: 200 }, (_, index) => [
      index + 1,
      VALLEYS[index % 5] ?? '',
      VALLEYS[(index + 2) % 5] ?? '',
      6 + ((index * 7) % 23) / 2,
      150 + ((index * 130) % 1100),
    ]),
  ],
  Huts: [
    ['Hut', 'Beds'],
    ['Larch Hut', 24],
    ['Stone Bothy', 8],
    ['云顶山屋', 40],
  ],
});

const CODES = textFile('codes.csv', 'text/csv', ['Code,Name,Name', '007,Larch Hut,落叶松小屋', '042,Stone Bothy,石屋']);

const EVENTS = textFile('events.jsonl', 'application/jsonl', [
  '{"id":9223372036854775807,"event":"opened","at":{"x":3,"y":4}}',
  '{"id":2,"event":"closed"}',
  '{"id":3,"event":"cut off',
]);

const IDS = textFile('ids.json', 'application/json', ['{"largest":9223372036854775807,"far":1e999,"small":[1,2,3]}']);

const CODE = textFile('route.ts', 'text/plain', [
  'interface Stretch {',
  '  kilometres: number;',
  "  ground: 'gravel' | 'meadow' | 'scree';",
  '}',
  '',
  'const PACE = { gravel: 5, meadow: 4, scree: 2 };',
  '',
  '/** Without any rest. */',
  'export function hoursOf(stretches: Stretch[]): number {',
  '  return stretches.reduce((hours, { kilometres, ground }) => hours + kilometres / PACE[ground], 0);',
  '}',
]);

const REPORT = textFile('report.html', 'text/html', [
  '<!doctype html>',
  '<html lang="en"><head><title>Season report</title></head>',
  '<body style="margin: 24px; font-family: sans-serif">',
  '<h1>Season report 季度报告</h1>',
  '<p><button id="count">Clicks: 0</button> <a href="#end">To the end</a></p>',
  '<div style="height: 2000px; background: linear-gradient(#9db8e8, #ffe0c2)"></div>',
  '<h2 id="end">The end</h2>',
  '<script>',
  'let clicks = 0;',
  "count.onclick = () => (count.textContent = 'Clicks: ' + ++clicks);",
  '</script>',
  '</body></html>',
]);

const NOTES = wordDocument('notes.docx', 'Bring a second pair of socks.');

/** Acme's oldest chat, with a file for each kind of preview. */
export function addReference(service: Service): void {
  const fields = { no: SAMPLE_GROUPS.reference, spaceId: SAMPLE_SPACES.acme, name: 'Reference', notice: '' };
  const room = groupRoom(addGroup(service, fields, ['ann', 'bo']));
  const files = [GUIDE, HANDBOOK, ROUTES, CODES, EVENTS, IDS, CODE, REPORT, NOTES];
  play(service, room, [{ hoursAgo: HOURS_AGO, lines: files.map((file) => ['bo', file]) }], nowInSeconds());
  markRead(service, room);
}

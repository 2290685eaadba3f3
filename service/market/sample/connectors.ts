/*
 * Adds sample connectors, which are plugins whose files describe MCP servers and their tools. The
 * rows of COMMON come first, then single connectors with special traits, and last two drafts that
 * are put up for review. They all pass through addConnector, which turns the connector's own
 * fields into JSON files and hands the rest to addPlugin. Views, installs and ages of the table
 * rows follow from their position, so they are the same on each run.
 */
import { SAMPLE_BOT } from '../../sample/sampleIds';
import type { Service } from '../../service';
import { textFile } from '../attachments';
import { addPlugin, jsonFile, OFFICIAL, type SamplePlugin, submitSample } from './samplePlugins';

type Server = Record<string, unknown>;

/**
 * Type and files are left out because addConnector sets them. The fields added here don't reach
 * the plugin as such, but end up inside its files.
 */
type Connector = Omit<SamplePlugin, 'type' | 'files'> & {
  server: Server;
  moreServers?: Record<string, Server>;
  tools?: string[];
  faqs?: { question: string; answer: string }[];
  readme?: string;
};

/**
 * The id goes into the host name as it is, so it has to consist of letters, digits and hyphens.
 */
const remote = (id: string) => ({ type: 'streamable-http', url: `https://${id}.example/mcp` });

/** 李明's, by category. "Design" stays empty. */
const COMMON: Record<string, [id: string, name: string, tags: string][]> = {
  development: [
    ['issue-tracker', 'Issue Tracker', 'issues'],
    ['build-status', 'Build Status', 'builds'],
    ['code-hosting', '代码仓库', 'code'],
    ['test-reports', 'Test Reports', 'builds testing'],
    ['error-inbox', 'Error Inbox', 'errors'],
    ['feature-flags', 'Feature Flags', 'releases'],
    ['api-catalogue', 'API Catalogue', 'docs code'],
    ['release-board', 'Release Board', 'releases'],
  ],
  data: [
    ['sales-figures', '销售数据', 'reports'],
    ['web-statistics', 'Web Statistics', 'reports'],
    ['table-store', 'Table Store', 'tables'],
    ['survey-results', '问卷结果', 'tables research'],
    ['sensor-log', 'Sensor Log', 'weather'],
    ['price-history', 'Price History', 'tables'],
    ['hut-bookings', 'Hut Bookings', 'trail'],
  ],
  search: [
    ['document-search', '文档搜索', 'docs'],
    ['photo-search', 'Photo Search', 'photos'],
    ['people-finder', 'People Finder', 'people'],
    ['law-search', 'Law Search', 'docs'],
    ['news-search', '新闻搜索', 'news'],
    ['paper-search', 'Paper Search', 'research'],
  ],
};

export function addConnectors(service: Service): void {
  // Flattened so that the index runs on across categories: development has eight rows, so the
  // first data row has index 8. A row inserted in the middle shifts the numbers of those after it.
  const rows = Object.entries(COMMON).flatMap(([category, list]) => list.map((row) => ({ category, row })));
  for (const [index, { category, row }] of rows.entries()) {
    // Tags are split at spaces below, so a single tag can't contain one.
    const [id, name, tags] = row;
    // The remainders keep the counts below 300 and 40 while the age grows by six hours a row.
    // Index 8 gives 232 views, 56 % 40 = 16 installs and 88 hours.
    addConnector(service, {
      id,
      name,
      ownerUid: 'liming',
      categoryId: `connector-${category}`,
      tags: tags.split(' '),
      summary: `Lets an agent read and search: ${name}.`,
      server: remote(id),
      views: (index * 29) % 300,
      installs: (index * 7) % 40,
      hours: 40 + index * 6,
    });
  }
  addSharedConnectors(service);
  addConnectorsOfAnn(service);
  // Being drafts, these get a review of the kind 'first'. Without "as const" the listing would
  // widen to string and no longer fit its type.
  const chen = { ownerUid: 'chen', listing: 'draft' as const, categoryId: 'connector-search', tags: ['trail'] };
  const add = (id: string, name: string, summary: string) =>
    addConnector(service, { ...chen, id, name, summary, server: remote(id), hours: 30 });
  submitSample(service, add('hut-finder', 'Hut Finder', 'Finds a free bed near a route.'), { hours: 6 });
  // The times have to follow each other: last changed 30 hours ago, submitted 28 hours ago, and
  // rejected 27 hours ago, since submitSample dates the decision an hour after the request.
  const ferryTimes = add('ferry-times', 'Ferry Times', 'Says when the last ferry leaves.');
  submitSample(service, ferryTimes, { hours: 28, rejectedFor: 'The address answers only inside your network.' });
}

function addConnector(service: Service, connector: Connector) {
  // A connector that names no tools gets these two. What remains in fields, id and name included,
  // goes on to addPlugin.
  const { server, moreServers, tools = ['search', 'read'], faqs = [], readme, ...fields } = connector;
  const described = tools.map((name) => ({ name, description: `The tool “${name}” of ${fields.name}.` }));
  // The server is filed under the connector's id. moreServers is spread after it, so an entry with
  // the same key would replace it; when undefined it adds nothing. Scratch Pad ends up with two
  // servers, 'scratch-pad' and 'backup'.
  const files = [
    jsonFile('mcp.json', { mcpServers: { [fields.id]: server, ...moreServers } }),
    jsonFile('connector/tools.json', described),
    jsonFile('connector/examples.json', [`Ask ${fields.name} for whatever is new.`]),
    jsonFile('connector/faqs.json', faqs),
    jsonFile('connector/notes.json', ['It reads and changes nothing.']),
  ];
  return addPlugin(service, {
    type: 'connector',
    files: readme ? [...files, textFile('README.md', readme)] : files,
    ...fields,
  });
}

function addSharedConnectors(service: Service): void {
  // Only the type survives from remote here, because the url after the spread replaces the one it
  // built.
  addConnector(service, {
    id: 'trail-notes',
    name: 'Trail Notes',
    ownerUid: 'bo',
    categoryId: 'connector-search',
    tags: ['maps', 'notes', 'trail', 'huts', 'weather'],
    summary: 'What hikers have noted about each trail.',
    server: {
      ...remote('notes'),
      url: 'https://notes.example/mcp?key=abc123',
      // biome-ignore lint/suspicious/noTemplateCurlyInString: it stands for a value that each user supplies.
      headers: { Authorization: '${AUTHORIZATION}', 'X-Region': 'eu' },
    },
    tools: ['list_notes', 'read_note', 'search_notes'],
    faqs: [{ question: 'Whose notes are these?', answer: 'Everybody’s. Each names its author.' }],
    views: 900,
    installs: 60,
    hours: 28,
  });
  // The space and visibility in OFFICIAL win over the defaults of addPlugin.
  addConnector(service, {
    ...OFFICIAL,
    id: 'map-tiles',
    name: 'Map Tiles',
    categoryId: 'connector-data',
    tags: ['maps'],
    summary: 'Draws a map of any place, without a connection.',
    server: { type: 'stdio', command: 'map-tiles', args: ['--zoom', '12'], env: { MAP_THEME: 'paper' } },
    views: 700,
    hours: 300,
  });
}

function addConnectorsOfAnn(service: Service): void {
  const ann = { ownerUid: 'ann', categoryId: 'connector-data' };
  addConnector(service, {
    ...ann,
    id: 'weather-feed',
    name: 'Weather Feed',
    botUid: SAMPLE_BOT,
    tags: ['weather'],
    summary: 'The forecast for a route, hour by hour.',
    server: remote('weather'),
    views: 400,
    hours: 29,
  });
  // No listing is given, so addPlugin lists it although it is private, the same state that publish
  // gives a private plugin without a review.
  addConnector(service, {
    ...ann,
    id: 'scratch-pad',
    name: 'Scratch Pad',
    icon: '📝',
    summary: 'Keeps what an agent wants to remember.',
    visibility: 'private',
    server: { type: 'stdio', command: 'scratch-pad', args: ['--file', 'notes.txt'], timeout: 30 },
    moreServers: { backup: remote('backup') },
    readme: '# Scratch Pad\n\nStart it once by hand, so that it can make its file.\n',
    hours: 18,
  });
  // A draft without a request. addPlugin adds a first version to listed plugins only, so this one
  // gets none from it.
  addConnector(service, {
    ...ann,
    id: 'pack-list',
    name: 'Pack List',
    tags: ['gear'],
    summary: 'The packing lists of the whole team.',
    listing: 'draft',
    server: remote('pack'),
    hours: 12,
  });
}

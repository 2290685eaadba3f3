/*
 * Adds sample experts and one team made of them. An expert becomes a plugin with its instruction
 * as AGENTS.md, an mcp.json if it has servers, and one relation for each skill. The team is a
 * plugin as well, tied to its members by relations. Relations hold nothing but the id of their
 * target, and nothing here checks that it exists.
 */
import type { Service } from '../../service';
import { textFile } from '../attachments';
import type { Relation } from '../plugins';
import { addPlugin, jsonFile, OFFICIAL, type SamplePlugin } from './samplePlugins';

type Expert = Omit<SamplePlugin, 'type' | 'files'> & {
  instruction: string;
  servers?: Record<string, unknown>;
  skills?: string[];
};

/**
 * The id is unique within a plugin as long as no target appears twice under one type. The index
 * counts from 0 but sortOrder from 1: 'trail-grades' as the second skill gets the id
 * 'expert_skill-trail-grades' and sortOrder 2.
 */
const relateTo = (type: string, targetId: string, index: number, data?: Relation['data']): Relation => ({
  id: `${type}-${targetId}`,
  targetId,
  type,
  sortOrder: index + 1,
  data,
});

function addExpert(service: Service, { instruction, servers, skills = [], ...fields }: Expert): void {
  const files = [textFile('AGENTS.md', instruction)];
  if (servers) files.push(jsonFile('mcp.json', { mcpServers: servers }));
  const relations = skills.map((skill, index) => relateTo('expert_skill', skill, index));
  addPlugin(service, { type: 'expert', files, relations, ...fields });
}

/**
 * The leader named in this text should agree with the first of the members below, who is flagged
 * as is_leader.
 */
const COLLABORATION = `# Launch Crew

Brings a new route from the idea to the shop window.

## 协作方式

- Leader: Trip Planner

### 策略

1. The planner fixes route and date before anybody writes.
2. Gear and texts are made side by side, and checked by the planner.

### 依赖

- 阻塞: A route that somebody has walked
- 推荐: Photos of the route

### 权限

Reads the space's documents and writes drafts only.
`;

export function addExperts(service: Service): void {
  addExpert(service, {
    id: 'trip-planner',
    name: 'Trip Planner',
    ownerUid: 'bo',
    categoryId: 'expert-travel',
    tags: ['trail', 'maps'],
    summary: 'Plans a tour for the weakest of the group.',
    instruction: '# Trip Planner\n\nAsk who comes along. Plan for the slowest, and name the way out.\n',
    servers: { maps: { command: 'map-tiles', args: ['--zoom', '14'], env: { MAPS_TOKEN: 'sample-token-7' } } },
    skills: ['gpx-tools', 'trail-grades'],
    views: 520,
    installs: 44,
    hours: 60,
  });
  addExpert(service, {
    ...OFFICIAL,
    id: 'copy-editor',
    name: 'Copy Editor',
    categoryId: 'expert-writing',
    tags: ['text'],
    summary: 'Shortens a text and keeps its voice.',
    instruction: '# Copy Editor\n\nCut what the reader knows. Never change a fact.\n',
    views: 610,
    installs: 80,
    hours: 500,
  });
  const ann = { ownerUid: 'ann', categoryId: 'expert-travel', tags: ['gear'] };
  addExpert(service, {
    ...ann,
    id: 'gear-advisor',
    name: 'Gear Advisor',
    summary: 'Knows what to carry, and what to leave.',
    version: '2.1.0',
    instruction: '# Gear Advisor\n\nAsk for the season first. Recommend no brands.\n',
    skills: ['packing-weights'],
    views: 230,
    installs: 12,
    hours: 35,
  });
  addExpert(service, {
    ...ann,
    id: 'packing-coach',
    name: 'Packing Coach',
    summary: 'Packs with you the evening before.',
    visibility: 'private',
    listing: 'draft',
    instruction: '# Packing Coach\n\nOne bag at a time.\n',
    hours: 14,
  });

  // The scout has been deleted since.
  const members = { 'trip-planner': 'Leader', 'copy-editor': 'Texts', 'gear-advisor': 'Gear', 'route-scout': 'Scout' };
  // addExpert won't do here, as it sets the type 'expert' and relates to skills alone.
  // Object.entries keeps the written order, so the leader has to stay first: 'trip-planner' gets
  // is_leader and sortOrder 1, 'route-scout' gets sortOrder 4.
  addPlugin(service, {
    type: 'expert_team',
    id: 'launch-crew',
    name: 'Launch Crew',
    ownerUid: 'bo',
    categoryId: 'expert_team-projects',
    tags: ['trail', 'releases'],
    summary: 'Brings a new route from the idea to the shop window.',
    files: [textFile('AGENTS.md', COLLABORATION)],
    relations: Object.entries(members).map(([id, role], index) =>
      relateTo('expert_team_expert', id, index, { member_key: id, role, is_leader: index === 0 }),
    ),
    views: 180,
    installs: 9,
    hours: 45,
  });
}

/*
 * Adds sample skills, which are plugins with a generated Markdown file. addSkills works through
 * LISTED, taking owner, counts and age from a row's position, and then lets OFFICIAL and MORE
 * override them. Special cases follow: a skill with a real zip package, those of Ann, and some
 * with reviews. The table has to be loaded before these, because the package and one of the
 * reviews look up skills from it. The zip is built once and kept in the module for later calls.
 */
import { strToU8, zipSync } from 'fflate';
import { objectKey, putObject } from '../../domain/objects';
import { encodePng } from '../../sample/png';
import { SAMPLE_BOT } from '../../sample/sampleIds';
import type { Service } from '../../service';
import { SKILL_MD, textFile, textIn } from '../attachments';
import { getPlugin, type Plugin } from '../plugins';
import { parseSkillPackage, skillContent } from '../skills/skillPackage';
import { addPlugin, hoursAgo, inAcme, OFFICIAL, type SamplePlugin, submitSample } from './samplePlugins';

/**
 * The tags are one string that addSkills splits at spaces, so a single tag can't contain one.
 */
type Row = [id: string, name: string, tags: string, summary: string];

/** By category. All are listed in Acme or official; "Finance" stays empty. */
const LISTED: Record<string, Row[]> = {
  development: [
    ['code-review', '代码评审助手', 'code review', '按团队的约定评审一次改动，并按严重程度列出问题。'],
    ['commit-messages', 'Commit messages', 'code git', 'Writes a commit message that says why, not what.'],
    ['api-docs', 'API docs', 'code docs', 'Turns a route file into reference pages with examples.'],
    ['regex-helper', 'Regex helper', 'code', 'Builds a regular expression from samples and explains each part.'],
    ['test-planner', 'Test planner', 'code testing', 'Lists the cases that a change needs, the likeliest fault first.'],
    ['log-reader', '日志排查', 'code ops', '从一段日志里找出第一处异常，并给出排查步骤。'],
    [
      'changelog-check',
      'Changelog check',
      'docs git',
      'Compares a changelog with the commits and names what is missing.',
    ],
  ],
  writing: [
    ['plain-language', 'Plain language', 'text', 'Rewrites a text so that a newcomer understands it at first reading.'],
    ['meeting-minutes', '会议纪要', 'text meetings', '把会议记录整理成决定、待办和负责人。'],
    ['translate-polish', '翻译润色', 'text translation', '在中英文之间翻译，并保留原文的语气。'],
    ['headline-lab', 'Headline lab', 'text', 'Offers ten headlines for a text and says whom each would reach.'],
    ['newsletter', 'Newsletter builder', 'text mail', 'Makes one newsletter out of a week of short notes.'],
    ['style-guide', 'Style guide', 'text docs', 'Checks a text against the house style.'],
    ['press-reply', 'Press reply', 'text', 'Drafts an answer to a journalist from approved facts only.'],
    ['travel-diary', 'Travel diary', 'text trail', 'Turns photos and notes of a tour into a diary.'],
  ],
  data: [
    ['csv-cleaner', 'CSV cleaner', 'tables', 'Finds broken rows, mixed dates and doubled entries in a table.'],
    ['chart-picker', 'Chart picker', 'tables charts', 'Says which chart suits a question, and which would mislead.'],
    ['survey-summary', '问卷汇总', 'tables research', '汇总问卷答案，并标出少数但重要的意见。'],
    ['gpx-tools', 'GPX tools', 'trail maps', 'Measures, splits and joins recorded tracks.'],
    ['pivot-tables', 'Pivot tables', 'tables', 'Explains a pivot table and builds the one that you meant.'],
    ['data-dictionary', '数据字典', 'tables docs', '为一个数据表写出每一列的含义和取值范围。'],
    ['forecast-notes', 'Forecast notes', 'tables', 'Puts a forecast into words, with its uncertainty.'],
    ['unit-converter', 'Unit converter', 'tables', 'Converts the units of a whole document without rounding twice.'],
  ],
  design: [
    ['icon-brief', 'Icon brief', 'icons', 'Describes an icon so that three people would draw the same one.'],
    ['colour-contrast', 'Colour contrast', 'colour access', 'Checks the contrast of a palette in both themes.'],
    ['wireframe-text', 'Wireframe text', 'text screens', 'Fills a wireframe with texts of the right length.'],
    ['poster-layout', '海报排版', 'print', '根据文字的轻重给出三种海报版式。'],
    ['map-legend', 'Map legend', 'trail maps', 'Writes the legend of a map from its layers.'],
    ['photo-captions', 'Photo captions', 'text photos', 'Captions a set of photos in one voice.'],
    ['trail-grades', 'Trail grades', 'trail', 'Grades a route by ascent, ground and exposure.'],
  ],
  productivity: [
    ['weekly-report', '周报助手', 'text reports', '根据一周的消息写出周报草稿。'],
    ['agenda-maker', 'Agenda maker', 'meetings', 'Makes an agenda with a question for each point.'],
    ['inbox-triage', 'Inbox triage', 'mail', 'Sorts unread mail by what happens if nobody answers.'],
    ['packing-weights', 'Packing weights', 'trail gear', 'Adds up a packing list and finds what can stay at home.'],
    ['standup-digest', 'Standup digest', 'meetings reports', 'Sums up the standup of a whole week.'],
    ['decision-log', 'Decision log', 'docs', 'Records a decision with the options that lost.'],
    ['time-blocks', '时间规划', 'calendar', '把待办事项排进日历里的空闲时段。'],
    ['checklist-maker', 'Checklist maker', 'docs', 'Turns a procedure into a checklist that fits on a card.'],
  ],
  research: [
    ['paper-summary', '论文速读', 'papers', '用一页纸说明一篇论文的问题、方法和结论。'],
    ['source-check', 'Source check', 'papers facts', 'Follows a claim back to the first place that made it.'],
    ['interview-guide', '访谈提纲', 'research', '为用户访谈准备不带引导的问题。'],
    [
      'competitor-scan',
      'Competitor scan',
      'research',
      'Compares products by what their users say, not by their features.',
    ],
    ['weather-brief', 'Weather brief', 'trail', 'Sums up the forecasts for a tour and says where they disagree.'],
    ['reading-list', 'Reading list', 'papers', 'Orders a reading list by what builds on what.'],
  ],
};

/**
 * Consulted only while the rows of LISTED are added, so an id that isn't there has no effect.
 */
const OFFICIAL_SKILLS = ['style-guide', 'unit-converter', 'colour-contrast', 'checklist-maker', 'source-check'];

/**
 * Extra fields for single rows, by id. They are merged in before the Markdown is written, so they
 * show up there too: 'weekly-report' says 2.0.3 in its text, and 'trail-grades' lists six tags
 * instead of the one in its row.
 */
const MORE: Record<string, Partial<Plugin>> = {
  'weekly-report': { ownerUid: 'liming', version: '2.0.3' },
  'standup-digest': { ownerUid: 'ann', botUid: SAMPLE_BOT },
  'trail-grades': { ownerUid: 'bo', tags: ['trail', 'maps', 'routes', 'safety', 'winter', 'families'] },
};

/**
 * Takes the place of the summary in the 'competitor-scan' row and opens with the same sentence.
 */
const LONG_SUMMARY =
  'Compares products by what their users say, not by their features. It reads reviews, forums and support pages, ' +
  'groups what people praise and what they give up on, and marks each finding with the number of voices behind it. ' +
  'It leaves out whatever only one person has said, and it never guesses at prices.';

export function addSkills(service: Service): void {
  // The index runs on across the categories, in the order in which they are written. Moving or
  // inserting a row therefore changes the owner, counts and age of the rows after it.
  const rows = Object.entries(LISTED).flatMap(([category, skills]) => skills.map((skill) => ({ category, skill })));
  for (const [index, { category, skill }] of rows.entries()) {
    const [id, name, tags, summary] = skill;
    // Every third row goes to Bo and the others to liming. Index 18, 'gpx-tools', gives Bo, 666 %
    // 500 = 166 views, 234 % 90 = 54 downloads and 120 hours. The order of the last two spreads
    // matters, as later ones win; for a skill in neither list they add nothing.
    addSkill(service, {
      id,
      name,
      ownerUid: index % 3 ? 'liming' : 'bo',
      categoryId: `skill-${category}`,
      tags: tags.split(' '),
      summary: id === 'competitor-scan' ? LONG_SUMMARY : summary,
      views: (index * 37) % 500,
      downloads: (index * 13) % 90,
      hours: 30 + index * 5,
      ...(OFFICIAL_SKILLS.includes(id) && OFFICIAL),
      ...MORE[id],
    });
  }
  // Looked up as Bo, who owns it because its index, 18, is divisible by 3. If rows are moved, the
  // owner may change and this viewer no longer match.
  addPackage(service, getPlugin(inAcme(service, 'bo'), 'gpx-tools'));
  addSkillsOfAnn(service);
  addReviewedSkills(service);
}

function addSkill(service: Service, skill: Omit<SamplePlugin, 'type' | 'files'>): Plugin {
  // Made from the merged fields, so that the text and the plugin start out with the same name,
  // summary and tags.
  const files = [textFile(SKILL_MD, skillMd(skill))];
  return addPlugin(service, { type: 'skill', files, ...skill });
}

/**
 * The default version is for the text alone. addPlugin gets the sample without it, so the plugin's
 * own version is then settled by newPlugin.
 */
function skillMd({ id, name, tags = [], summary, version = '1.0.0' }: Omit<SamplePlugin, 'type' | 'files'>): string {
  // Values enter the front matter unquoted. Names and summaries therefore have to stay on one line
  // and avoid a colon followed by a space, which YAML takes for a key. Each tag becomes an
  // indented list item on its own line.
  return `---
name: ${id}
description: ${summary}
version: ${version}
tags:
${tags.map((tag) => `  - ${tag}`).join('\n')}
---

# ${name}

${summary}

## Steps

1. Ask for whatever is missing, in one question.
2. Do the work on a copy.
3. Show what has changed, and wait for a yes.

| Input | Needed |
| --- | --- |
| A text or a file | yes |
| The intended reader | no |

\`\`\`sh
${id} --input notes.md --dry-run
\`\`\`
`;
}

function addSkillsOfAnn(service: Service): void {
  const ann = { ownerUid: 'ann', tags: ['text'] };
  // The tags given here replace those from ann. The versions run from newest to oldest, and the
  // first repeats the version, changelog and age of the plugin itself: addPlugin makes no entry
  // when a list is given, so the two have to be kept in step by hand.
  addSkill(service, {
    ...ann,
    id: 'release-notes',
    name: 'Release notes',
    categoryId: 'skill-development',
    tags: ['docs', 'git'],
    summary: 'Writes release notes that users understand, from the merged changes.',
    version: '1.2.9',
    changelog: 'Groups the fixes by area.',
    versions: [
      { version: '1.2.9', changelog: 'Groups the fixes by area.', createdBy: 'ann', createdAt: hoursAgo(26) },
      { version: '1.2.0', changelog: 'Knows about breaking changes.', createdBy: 'ann', createdAt: hoursAgo(400) },
      { version: '1.0.0', changelog: 'First release.', createdBy: 'ann', createdAt: hoursAgo(900) },
    ],
    views: 640,
    downloads: 120,
    hours: 26,
  });
  // Private but listed, as addPlugin lists whatever names no listing.
  addSkill(service, {
    ...ann,
    id: 'my-snippets',
    name: 'My snippets',
    categoryId: 'skill-productivity',
    summary: 'Answers that I write more than once.',
    visibility: 'private',
    hours: 20,
  });
  // "as const" keeps 'draft' from widening to string, which the listing type wouldn't accept.
  const draft = { ...ann, listing: 'draft', categoryId: 'skill-writing' } as const;
  addSkill(service, {
    ...draft,
    id: 'meeting-notes',
    name: 'Meeting notes',
    summary: 'Keeps notes while others talk.',
    hours: 10,
  });
  // The version isn't three numbers joined by dots, unlike the others here. As the plugin is
  // private, publish would pass it to versionToSave rather than versionToSubmit.
  addSkill(service, {
    ...draft,
    id: 'route-planner',
    name: 'Route planner',
    summary: 'Plans a weekend around the last train home.',
    version: '2024-beta',
    visibility: 'private',
    hours: 15,
  });
}

function addReviewedSkills(service: Service): void {
  const chen = { ownerUid: 'chen', listing: 'draft' as const, categoryId: 'skill-data', tags: ['tables'] };
  const summary = 'Collects tables from web pages.';
  // Kept in a variable because submitSample needs the plugin itself. Its 50 hours have to exceed
  // the 48 of its request, or it would seem changed after being submitted.
  const webScraper = addSkill(service, { ...chen, id: 'web-scraper', name: 'Web scraper', summary, hours: 50 });
  const sqlExplain = addSkill(service, {
    ...chen,
    id: 'sql-explain',
    name: 'SQL explain',
    summary: 'Explains what a query does, and why it is slow.',
    hours: 5,
  });
  // Submitted 48 hours ago and rejected 47 hours ago. The next one has no reason for a rejection,
  // so its request stays pending.
  submitSample(service, webScraper, { hours: 48, rejectedFor: 'Please say which sites it may read.' });
  submitSample(service, sqlExplain, { hours: 4 });

  // Its row has index 30 and would belong to Bo, but MORE gives it to liming, so liming is the
  // viewer here.
  const report = getPlugin(inAcme(service, 'liming'), 'weekly-report');
  // The plugin is listed already, which makes this an upgrade: 2.0.3 stays listed while 2.1.0
  // waits for a decision.
  submitSample(service, report, { hours: 3, version: '2.1.0', changelog: '可以按项目分组。' });
}

/**
 * Shared by all services in the process. The first call packs the text of its skill, and later
 * calls reuse those bytes whatever skill they pass, so this works for one skill only; addSkills
 * passes 'gpx-tools' each time.
 */
let trackPackage: Uint8Array | undefined;

/** Gives a skill a package with a picture and a text too long to preview. */
function addPackage(service: Service, skill: Plugin): void {
  // The line of 19 bytes, repeated 32,000 times, unpacks to 608,000 bytes, yet adds little to the
  // zip because it compresses so well. The picture has two colours, divided along the diagonal
  // where x + y is 32.
  trackPackage ??= zipSync({
    [SKILL_MD]: strToU8(textIn(skill, SKILL_MD) ?? ''),
    'logo.png': encodePng(32, 32, (x, y) => (x + y > 32 ? 0x34c759 : 0x5b9bf5)),
    'big.txt': strToU8('47.3769 8.5417 408\n'.repeat(32_000)),
  });
  // The key contains the skill's id, so packages of different skills don't overwrite each other.
  const key = objectKey('market', `${skill.id}/package.zip`);
  const { size, hash } = putObject(service, key, trackPackage, 'application/zip');
  // The zip is read back instead of describing its files by hand, so the content of the plugin
  // follows from the stored bytes.
  const parsed = parseSkillPackage(Buffer.from(trackPackage));
  const facts = { displayName: skill.name, description: parsed.description, tags: skill.tags };
  // Replaces the single Markdown file from addSkill with the content of the package. Only
  // pluginJson is taken, so the manifest that addPlugin wrote stays.
  skill.pluginJson = skillContent(parsed, { key, fileName: `${skill.id}.zip`, size, hash }, facts).pluginJson;
}

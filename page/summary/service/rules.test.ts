/*
 * Calls the summary feature's plain functions with small hand-made records and compares what they
 * return, often as an array in which each position answers the input at the same place. Most cases
 * need nothing but their arguments. The rest lean on shared state: the locale behind the expected
 * English texts, the signed-in user and browser storage behind kept conversations, and the clock
 * behind pending actions. Hooks put the locale, the app and the timers back after a test, so a
 * case has to set up for itself whatever differs from the defaults.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { erasePrivateValues, eraseSessionValues } from '@/framework/session/ownership';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { i18n } from '@/framework/text/i18n';
import { resetLocale } from '../../../test/texts';
import { type AgentConversation, keepAgentChat, takeAgentChat } from './agentChatKeys';
import { validateDocsDocumentLink } from './calls/documents';
import { convertDocErrorDocument, convertDocErrorMessage } from './documentErrors';
import { canCompleteGenerationConfig, savedGenerationRequirement } from './generationConfig';
import { getSourceInfo, getStatusLabel, getSummaryTypeKind, isReferenceable } from './labels';
import { keepConversation, WORKBENCH_KEY } from './leftConversations';
import { isActiveGroupMember, isActiveSpaceMember, isHumanMember, memberName, memberUID } from './members';
import { consumeSummaryDetailAction, requestSummaryDetailAction } from './pendingActions';
import { SourceType, type SummaryTask, TriggerType } from './records';
import {
  applyRegenerateVoiceInput,
  deriveSummaryDisplayContent,
  deriveSummaryTitle,
  limitTemplateSummaryContent,
} from './requestTexts';
import {
  channelOfChat,
  channelOfSource,
  chatTypeToOriginChannelType,
  getOriginChannelType,
  getSourceType,
} from './sources';
import { computeTemplateSelection, resolveTemplate, resolveTemplateTone, TOPIC_TEMPLATES } from './templates';
import { createCustomTimeRange, createLastDaysTimeRange, presetDaysForValue, scopeDates } from './timeRanges';

// One case switches to Chinese and another signs users in; without this, later English
// expectations and user-bound reads would depend on the order of the tests.
afterEach(() => {
  resetLocale();
  resetApp();
});

/**
 * The cast lets a case name just the fields that its rule reads; the others are undefined at run
 * time, though the type calls some of them required.
 */
const task = (fields: Partial<SummaryTask>) => fields as SummaryTask;

describe('a task', () => {
  it('names its sources, and counts the others as each language does', () => {
    // The first name is empty on purpose, so the text has to fall back to the id "g0".
    const sources = ['', 'Design', 'Beta'].map((source_name, index) => ({
      source_type: SourceType.GROUP_CHAT,
      source_id: `g${index}`,
      source_name,
    }));
    expect(getSourceInfo({ sources })).toBe('From g0 and 2 other chats');
    expect(getSourceInfo({ sources: sources.slice(1, 2) })).toBe('From Design');
    expect(getSourceInfo({})).toBeUndefined();
    i18n.setLocale('zh-CN', { persist: false });
    // The same three sources give 2 in English, which counts the chats besides the named one, and
    // 3 in Chinese, which counts them all.
    expect(getSourceInfo({ sources })).toBe('来自g0等3个群聊');
  });

  it('can be quoted when the service says so, else when the agent made it', () => {
    const made = { trigger_type: TriggerType.AGENT };
    // An explicit false outweighs the agent's trigger type; with neither field present the answer
    // is false.
    expect([made, { ...made, referenceable: false }, {}].map(isReferenceable)).toEqual([true, false, false]);
  });

  it('has a label also for what this client doesn’t know', () => {
    // Status 9 lies outside the known 0 to 5, as a newer service might send, and must still give a
    // readable label.
    expect([getStatusLabel(1), getStatusLabel(9)]).toEqual(['Waiting for participants', 'Unknown']);
    expect(getSummaryTypeKind({ participants: [{ user_id: 'ann' }] })).toBe('quick');
  });

  it('of the agent can have its settings completed while it has no schedule', () => {
    const agents = {
      trigger_type: TriggerType.AGENT,
      generation_requirement: ' ',
      summary_mode: 2,
      topic: 'Title',
    } as const;
    const team = { ...agents, participants: [{ user_id: 'ann' }, { user_id: 'bo' }] };
    // Each pair holds the answer for the settings alone, then for a schedule. A second participant
    // turns the first to false, and an existing schedule turns both.
    const complete = (fields: Partial<SummaryTask>) =>
      [false, true].map((forSchedule) => canCompleteGenerationConfig(task(fields), forSchedule));
    expect(complete(agents)).toEqual([true, true]);
    expect(complete(team)).toEqual([false, true]);
    expect(complete({ ...agents, schedule_id: 4 })).toEqual([false, false]);
    // The blank requirement is trimmed to nothing and "Title" does not step in for it; the next
    // task has no requirement field, so there an empty topic gives way to the title.
    expect(savedGenerationRequirement(task(agents))).toBe('');
    expect(savedGenerationRequirement(task({ topic: '', title: 'Launch' }))).toBe('Launch');
  });
});

describe('a request', () => {
  // The title comes from a content line if there is one, else from the first line with text, and
  // loses either kind of label. The heading is cut after a content label alone, so "主题：周报" gives
  // the title "周报" but stays whole as a heading. In the fourth row the space before the line break
  // survives, because the heading is trimmed at its ends and not line by line.
  test.each([
    ['Topic: Q3 review\nContent focus: risks', 'risks', 'risks'],
    ['Weekly sync\nnotes', 'Weekly sync', 'Weekly sync\nnotes'],
    ['主题：周报', '周报', '主题：周报'],
    [' Summary content：本周进展 \n更多', '本周进展', '本周进展 \n更多'],
    ['', '', ''],
  ])('%j has a title and a heading', (text, title, heading) => {
    expect(deriveSummaryTitle(text)).toBe(title);
    expect(deriveSummaryDisplayContent(text)).toBe(heading);
  });

  it('is limited behind what the template wrote', () => {
    // The content starts at 12 + 15 = 27, behind the first line and the label, and the limit of 3
    // counts from there. Without a label it counts from 0.
    expect(limitTemplateSummaryContent('Topic: long\nContent focus: abcdef', 3)).toBe(
      'Topic: long\nContent focus: abc',
    );
    expect(limitTemplateSummaryContent('abcdef', 3)).toBe('abc');
  });

  it('takes dictation as far as it fits', () => {
    const at = { from: 3, to: 3 };
    // Six characters are there already, so a limit of 10 leaves room for four of the five spoken
    // ones. Replacing everything frees that room, and all five fit.
    expect(applyRegenerateVoiceInput('abcdef', 'XYZWV', 'insert', at, 10)).toBe('abcXYZWdef');
    expect(applyRegenerateVoiceInput('abcdef', 'XYZWV', 'all', at, 10)).toBe('XYZWV');
    // In code points the text has length 2, which leaves room for two more emoji. In UTF-16 units
    // it has length 3, and the one unit left cannot hold an emoji of two, so nothing is added
    // rather than half a character.
    expect(applyRegenerateVoiceInput('a😀', '😀😀😀', 'insert', undefined, 4, true)).toBe('a😀😀😀');
    expect(applyRegenerateVoiceInput('a😀', '😀😀😀', 'insert', undefined, 4)).toBe('a😀');
  });
});

describe('a template', () => {
  const pattern = {
    id: 'x',
    label: 'L',
    description: 'D',
    pattern: 'Summarize {topic} by week',
    type: 'parameterized',
  } as const;
  const placeholders = [{ key: 'topic', label: 'project' }];

  it('fills the request and selects what to replace', () => {
    // "Summarize " takes 10 characters and "project" 7, so the range runs from 10 up to, but not
    // including, 17. A fixed template is filled in the same way but selects nothing.
    expect(computeTemplateSelection({ ...pattern, placeholders })).toEqual({
      text: 'Summarize project by week',
      range: [10, 17],
    });
    expect(computeTemplateSelection({ ...pattern, type: 'fixed', placeholders })).toEqual({
      text: 'Summarize project by week',
    });
    expect(computeTemplateSelection({ ...pattern, is_custom: true })).toEqual({ text: 'L\nD' });
    expect(computeTemplateSelection(pattern, { topic: 'Topic', context: 'Focus' })).toEqual({
      text: 'Topic: L\nFocus: D',
    });
  });

  it('comes with the client in both languages', () => {
    expect(TOPIC_TEMPLATES).toHaveLength(8);
    const weekly = TOPIC_TEMPLATES[2];
    expect(weekly && resolveTemplate(weekly)).toMatchObject({
      id: 'weekly_report',
      label: 'Summarize team weekly report',
    });
  });

  it('has a tone of its own, else that of its icon', () => {
    // The first two share an icon yet differ in tone, so the id counts before the icon.
    // "constructor" is a name that plain objects inherit, and looking it up must not return the
    // inherited function.
    const tones = [
      { id: 'todo_extraction', icon: 'ListChecks', is_custom: true },
      { id: 'okr_alignment', icon: 'ListChecks' },
      { id: 'new', icon: 'Calendar' },
      { id: 'constructor' },
    ].map(resolveTemplateTone);
    expect(tones).toEqual(['purple', 'blue', 'purple', 'blue']);
  });
});

// Channels and sources number the same kinds differently: a group is 2 as a channel and 1 as a
// source, a thread 5 and 2, a person 1 and 3. Each row therefore goes through the mappings in both
// directions.
test.each([
  [{ channelID: 'launch', channelType: 2 }, SourceType.GROUP_CHAT, 'group'],
  [{ channelID: 'launch____t1', channelType: 5 }, SourceType.THREAD, 'thread'],
  [{ channelID: 'bo', channelType: 1 }, SourceType.DIRECT_MESSAGE, 'direct'],
] as const)('the chat %o is a source of type %i and kind %s', (channel, sourceType, chatType) => {
  expect(getSourceType(channel)).toBe(sourceType);
  expect(chatTypeToOriginChannelType(chatType)).toBe(sourceType);
  expect(channelOfSource({ source_type: sourceType, source_id: channel.channelID })).toEqual(channel);
  expect(channelOfChat({ chat_id: channel.channelID, chat_type: chatType })).toEqual(channel);
  // Channel type 3 has no source type, although 3 is itself a valid source number; it must throw
  // and name the number instead of passing it through.
  expect(() => getOriginChannelType({ channelID: 'x', channelType: 3 })).toThrow('3');
});

describe('a conversion that failed', () => {
  const refused = (status: number, error?: string) => convertDocErrorMessage({ response: { status, data: { error } } });

  it('is explained by the service’s code before the status', () => {
    // A 404 alone would not speak of permission, so the code has won. The unknown code after it
    // leaves the choice to status 429, and an error without a response gets the general text.
    expect(refused(404, 'forbidden')).toMatch(/permission/);
    expect(refused(429, 'new_code')).toMatch(/Too many/);
    expect(convertDocErrorMessage(new Error())).toBe('Conversion failed, please retry');
  });

  it('may have left a document, to which only a link of the same origin leads', () => {
    const origin = 'https://zuno.example';
    const link = { docId: 'd1', url: `${origin}/d/d1` };
    // A relative address is completed with the origin here, whereas the validation below accepts
    // the absolute form alone.
    expect(convertDocErrorDocument({ document: { docId: 'd1', url: '/d/d1' } }, origin)).toEqual(link);
    expect(validateDocsDocumentLink(link, origin)).toEqual(link);
    // In turn: no origin, a foreign origin, a path that names another document than the id, and a
    // scheme that is no web address.
    for (const url of ['/d/d1', 'https://evil.example/d/d1', `${origin}/d/d2`, 'javascript:alert(1)']) {
      expect(validateDocsDocumentLink({ docId: 'd1', url }, origin)).toBeUndefined();
    }
  });
});

describe('an action left for a task’s page', () => {
  // Fake timers also replace the Date that expiry is measured by. `void` drops the return value,
  // since vitest would run a function returned from this hook as teardown.
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it('is taken once, in its space, within two minutes', () => {
    requestSummaryDetailAction(7, 'a', 'edit');
    requestSummaryDetailAction(7, 'a', 'regenerate');
    // Space "b" makes a different key, so this miss leaves the wish of space "a" in place.
    expect(consumeSummaryDetailAction(7, 'b')).toBeUndefined();
    vi.advanceTimersByTime(119_000);
    expect([1, 2].map(() => consumeSummaryDetailAction(7, 'a'))).toEqual(['regenerate', undefined]);
    requestSummaryDetailAction(7, 'a', 'schedule');
    // Expiry must lie strictly after the current time, so at exactly 120,000 ms the wish is
    // already gone; at 119,000 it was still valid.
    vi.advanceTimersByTime(120_000);
    expect(consumeSummaryDetailAction(7, 'a')).toBeUndefined();
  });
});

test('an agent conversation is found again by its user in its space, until they sign out', () => {
  const read = (spaceId = 'acme') => takeAgentChat({ spaceId, chatId: undefined });
  const keep = (conversation: AgentConversation) => keepAgentChat({ spaceId: 'acme', chatId: undefined }, conversation);
  const anns = { sessionId: 's1', reference: { task_id: 1, title: 'Secret' } };
  const nothing = { sessionId: '' };
  signInApp({ uid: 'ann', token: 'a' });
  keep(anns);
  expect([read(), read('blue')]).toEqual([anns, nothing]);

  signInApp({ uid: 'bo', token: 'b' });
  expect(read()).toEqual(nothing);
  keep({ sessionId: 's2' });
  const workbenchOf = (uid: string) => `${WORKBENCH_KEY}${uid}:acme:global`;
  for (const uid of ['ann', 'bo']) keepConversation(workbenchOf(uid), { sessionId: uid });
  // Bo is signed in at this point, so the erasing has to go by the uid it is given and leave his
  // entries alone.
  erasePrivateValues('ann');
  expect([localStorage, sessionStorage].map((storage) => storage.getItem(workbenchOf('ann')))).toEqual([null, null]);
  expect(localStorage.getItem(workbenchOf('bo'))).toContain('bo');
  // Bo's conversation outlasts the erasing of session values, while Ann's stays gone even after
  // she signs in again.
  eraseSessionValues();
  expect(read()).toEqual({ sessionId: 's2' });
  signInApp({ uid: 'ann', token: 'a' });
  expect(read()).toEqual(nothing);
});

describe('a period', () => {
  const now = new Date(2025, 2, 3, 15);

  it('covers whole local days, across a month and a change of the clocks', () => {
    vi.stubEnv('TZ', 'Europe/Berlin');
    // Clocks in Berlin went forward on 30 March 2025. Going back six times 24 hours from half past
    // midnight would land on 26 March at 23:30, a day too early; counting calendar days gives the
    // 27th.
    const afterChange = new Date(2025, 3, 2, 0, 30);
    const [start, end] = scopeDates(createLastDaysTimeRange(afterChange, 7, '')) ?? [];
    expect([start?.toString().slice(0, 24), end?.toString().slice(0, 24)]).toEqual([
      'Thu Mar 27 2025 00:00:00',
      'Wed Apr 02 2025 23:59:59',
    ]);
  });

  it('is known as a preset while it covers the same days', () => {
    // Months count from 0: 25 February to 3 March is four days and three, hence the preset of 7.
    // Seen from 4 March the same range no longer ends today and matches no preset.
    const week = createCustomTimeRange(new Date(2025, 1, 25), new Date(2025, 2, 3), '');
    expect(presetDaysForValue(week, now)).toBe(7);
    expect(presetDaysForValue(week, new Date(2025, 2, 4))).toBeUndefined();
    expect(presetDaysForValue({ ...week, start: 'soon' }, now)).toBeUndefined();
  });
});

test('people are read from the records of conversations and spaces alike', () => {
  expect([memberUID({ user_id: 'bo' }), memberName({ username: 'Bo' }, 'bo'), memberName({}, 'bo')]).toEqual([
    'bo',
    'Bo',
    'bo',
  ]);
  expect([{}, { robot: 1 }, { is_bot: true }, { isBot: true }].map((member) => isHumanMember(member, 'bo'))).toEqual([
    true,
    false,
    false,
    false,
  ]);
  // A missing status counts as active in both readers. A group accepts no other value than 1,
  // while a space turns away just 2.
  expect([{}, { status: 1 }, { status: 0 }, { isDeleted: true }, { is_deleted: 1 }].map(isActiveGroupMember)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
  expect([{}, { status: 1 }, { status: 2 }, { is_deleted: 1 }].map(isActiveSpaceMember)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

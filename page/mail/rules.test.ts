/*
 * Pins down the small rules behind the mail pages with tables of input and expected output: folder
 * roles and names, sizes and dates, address splitting, drafts and thread lists. Folders and
 * messages come from the test helpers, so no view model or gateway takes part. Several cases map a
 * list of inputs first and compare all results at once, which checks their order and the missing
 * answers too.
 */
import { expect, it } from 'vitest';
import { t } from '@/framework/text/i18n';
import { isDraftMessage, storedDraft } from './drafts';
import { findMailbox, inferMailboxRole, mailboxLabel, mailboxTitle } from './folderRoles';
import { formatFileSize, formatMessageDate, splitAddresses } from './format';
import { testFolder, testMessage } from './testing/testMail';
import { threadSummary } from './thread/threadSummary';

// The last row is a name that every plain object inherits: a role table read without a check for
// own keys would answer with a function instead of no role.
it.each([
  ['Inbox', undefined, 'inbox', 'Inbox', 'Inbox'],
  ['SPAM', undefined, 'junk', 'Junk', 'Junk'],
  ['archive', undefined, 'archive', 'archive', 'Archive'],
  ['Notes', 'important', 'important', 'Notes', 'Notes'],
  ['constructor', undefined, undefined, 'constructor', 'constructor'],
])('the folder %s with the role %s counts as %s', (name, role, expected, label, title) => {
  const folder = { ...testFolder(name), role };
  expect([inferMailboxRole(folder), mailboxLabel(folder, t), mailboxTitle(folder, t)]).toEqual([
    expected,
    label,
    title,
  ]);
});

it('finds a folder by its name, else by its role', () => {
  const folders = ['Inbox', 'Sent', 'Plans'].map((name) => testFolder(name));
  // Plans wins over the inbox because a name that exists beats the role; Gone doesn't exist, so
  // the role finds Sent. An unmatched role and an empty request find nothing.
  const names = [['inbox', 'Plans'], ['sent', 'Gone'], ['drafts'], []].map(
    ([role, name]) => findMailbox(folders, role, name)?.name,
  );
  expect([...names, mailboxTitle(undefined, t)]).toEqual(['Plans', 'Sent', undefined, undefined, 'Received']);
});

// 100 bytes must not read as zero, and 1,048,575 is one byte short of 1024 × 1024, so it still
// reads in KB.
it.each([
  [0, '0 KB'],
  [Number.NaN, '0 KB'],
  [100, '1 KB'],
  [1536, '2 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
])('%d bytes read %s', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});

it('names the year of a date only when it is another one', () => {
  const year = new Date().getFullYear();
  // Without a zone these are read as local time, so 09:05 holds wherever the test runs.
  const dates = [`${year}-03-01T09:05:00`, `${year - 1}-03-01T09:05:00`, 'soon'];
  const texts = dates.map((date) => formatMessageDate(date, 'zh-CN').replace(/\s/g, ''));
  expect(texts).toEqual(['3月1日09:05', `${year - 1}年3月1日09:05`, '']);
});

it('splits addresses at commas, semicolons and line breaks', () => {
  expect(splitAddresses(' a@b.test ;; c@d.test,\n\n"E" <e@f.test>\n')).toEqual([
    'a@b.test',
    'c@d.test',
    '"E" <e@f.test>',
  ]);
  expect(splitAddresses('a@b.test，c@d.test；e@f.test')).toHaveLength(3);
  // A column pasted into a field of one line
  expect(splitAddresses('a@b.test c@d.test g@h.test <g@h.test>')).toEqual([
    'a@b.test',
    'c@d.test',
    'g@h.test <g@h.test>',
  ]);
  expect(splitAddresses('A B <a@b.test> e@f.test C D <c@d.test>')).toEqual([
    'A B <a@b.test>',
    'e@f.test',
    'C D <c@d.test>',
  ]);
  expect(splitAddresses('<a@b.test> <c@d.test> "e@f.test by G" <g@h.test>')).toEqual([
    '<a@b.test>',
    '<c@d.test>',
    '"e@f.test by G" <g@h.test>',
  ]);
  // The length exposes a splitter that scans the rest again for each address. The comma at the end
  // must add no empty entry.
  expect(splitAddresses('a@b.test,'.repeat(50_000))).toHaveLength(50_000);
});

it('keeps a quoted name whole, and takes no other quote for one', () => {
  // In the second case the quote before Lee is never closed, and must not pair with the one that
  // opens "Li, Bo". In the third the two inch marks must not pair across the comma.
  for (const addresses of [
    ['"Lee, Ann" <ann@b.test>', 'c@d.test', '"Li; \\"Bo, Jr.\\"" <bo@b.test>'],
    ['"Lee', 'Ann <ann@b.test>', '"Li, Bo" <bo@b.test>'],
    ['Ann 5" <ann@b.test>', 'Bo 6" <bo@b.test>'],
  ]) {
    expect(splitAddresses(addresses.join(', '))).toEqual(addresses);
  }
  expect(splitAddresses('\\"'.repeat(50_000))).toHaveLength(1);
});

it('knows drafts by their folder or by what holds them', () => {
  const draft = { draftId: 'd', draftVersion: 3 };
  const mail = testMessage('m');
  const agents = testMessage('m', { agentDraft: { ...draft, draftType: 'agent_reply_draft' } });
  expect([mail, agents].map(storedDraft)).toMatchObject([
    { id: 'm', version: undefined },
    { id: 'd', version: 3 },
  ]);
  // A plain message counts as a draft only through the folder's role; one with an agent's draft
  // needs no folder.
  expect([isDraftMessage(mail), isDraftMessage(mail, 'drafts'), isDraftMessage(agents)]).toEqual([false, true, true]);
});

it('lists a thread oldest first, and an agent’s answer without itself', () => {
  const at = (day: number, fields = {}) =>
    testMessage(`day ${day}`, { receivedAt: `2026-03-0${day}T10:00:00Z`, ...fields });
  const answer = { agentDraft: { draftId: 'd', draftVersion: 1, draftType: 'agent_reply_draft' } };
  // A single message gives an empty list, and so does an answer that stands alone.
  const listed = [[at(2), at(3), at(1)], [at(1)], [at(2, answer), at(1)], [at(2, answer)]].map((thread) =>
    threadSummary(thread).map(({ id }) => id),
  );
  expect(listed).toEqual([['day 1', 'day 2', 'day 3'], [], ['day 1'], []]);
});

/*
 * Holds the texts for a sample mailbox: single letters in LETTERS and one long conversation in
 * THREAD. Times are given as an age in hours and not as dates, so the mailbox looks recent
 * whenever it is filled. The written letters are joined by a series of reports that a loop appends
 * when the module loads, so importers see the complete list.
 */
import { type Attachment, CHECKLIST, DAWN, INTERVIEWS, SIGN_UPS } from '../sample/attachments';

/** What people have written to the sample mailbox. */
export interface SampleLetter {
  /**
   * Fractions are allowed: 0.7 is 42 minutes.
   */
  hoursAgo: number;
  from: string;
  subject: string;
  /**
   * A letter may carry text, HTML or both; the newsletter below has HTML alone, so code that shows
   * letters can't count on a text.
   */
  text?: string;
  html?: string;
  attachments?: Attachment[];
  /**
   * Written only where it is true; left out, the letter has no such mark.
   */
  isUnread?: boolean;
  isStarred?: boolean;
}

/** The agent has answered this one, and may not answer the other by itself. */
export const DARK_THEME: SampleLetter = {
  hoursAgo: 11,
  from: 'yusuf@example.test',
  subject: 'Is there a dark theme?',
  text: 'Hi,\n\nI plan my walks late in the evening. Is there a way to turn the white down?\n\nYusuf',
};
/**
 * The same object is also an entry of LETTERS, so a change here shows there too. The sum must stay
 * in step with its factors, and the fourteen beds recur in THREAD.
 */
export const INVOICE: SampleLetter = {
  hoursAgo: 8,
  from: 'office@northhut.test',
  subject: 'Invoice 2207: group booking in October',
  text: 'Dear Acme team,\n\nplease find the sum for fourteen beds below. It is due within 30 days.\n\n14 × 38.00 = 532.00\n\nNorth Hut',
  isUnread: true,
};

/**
 * The title and style are in the head and so not part of the visible letter. Spaces and line
 * breaks inside the pre element count, so indenting these lines would shift its columns.
 */
const NEWSLETTER = `<html><head><title>Trail letter</title><style>h1 { color: #2f5560 }</style></head><body>
<h1>The trail letter</h1>
<p>Three paths are <b>open again</b> after the storm:</p>
<ul><li>Ridge walk</li><li>Mill path</li><li>Lake round</li></ul>
<pre>Ridge walk   12 km   900 m
Mill path     7 km   210 m</pre>
<p>See you outside,<br>the wardens</p>
</body></html>`;

/**
 * The entries written out here run from newest to oldest. They cover odd cases on purpose of
 * variety: an empty subject, Chinese text, HTML without text, and one or two files.
 */
export const LETTERS: SampleLetter[] = [
  {
    hoursAgo: 0.7,
    from: 'mara.lind@example.test',
    subject: 'Map tiles stay grey in the valley',
    text: 'Hello,\n\nsince the update the map stays grey below 600 m, with and without a connection. Above that all is well.\n\nPhone: two years old. Trail: 2.0.\n\nMara',
    isUnread: true,
  },
  {
    hoursAgo: 2,
    from: 'wangfang@example.test',
    subject: '离线地图下载到一半就停了',
    text: '你好：\n\n昨天下载“黄山北线”的离线地图，到 48% 就不动了，重试三次都一样。请问怎么处理？\n\n王芳',
    isUnread: true,
  },
  {
    hoursAgo: 4,
    from: 'tickets@railway.test',
    subject: 'Group ticket: names of the travellers',
    text: 'Please check the attached list and send it back by Friday.',
    attachments: [SIGN_UPS],
    isUnread: true,
  },
  {
    hoursAgo: 6,
    from: 'letter@wardens.test',
    subject: 'The trail letter: paths after the storm',
    html: NEWSLETTER,
    isUnread: true,
  },
  INVOICE,
  DARK_THEME,
  {
    hoursAgo: 15,
    from: 'lena@example.test',
    subject: 'A picture for your cover',
    text: 'Taken last Sunday at six in the morning. Use it as you like.\n\nLena',
    attachments: [DAWN],
    isStarred: true,
  },
  {
    hoursAgo: 20,
    from: 'chenxi@example.test',
    subject: '访谈记录与下一步计划',
    text: '附件是六位用户的访谈记录。大家都先看爬升，再看距离，建议调整路线卡片。',
    attachments: [INTERVIEWS, CHECKLIST],
  },
  { hoursAgo: 27, from: 'noah@example.test', subject: '', text: 'Forgot my password. Help?' },
  {
    hoursAgo: 31,
    from: 'ida@example.test',
    subject: 'Walking times are spot on',
    text: 'We needed four hours and ten minutes. You had said four. Thank you!\n\nIda',
    isStarred: true,
  },
  {
    hoursAgo: 44,
    from: 'liuyang@example.test',
    subject: '能否支持公里和米以外的单位？',
    text: '我们社团有几位海外朋友，他们习惯用英里。',
  },
];

/**
 * With the eleven letters above this makes 41, more than the 30 that a page of messages holds by
 * default.
 */
const REPORTS = 30;
for (let number = 1; number <= REPORTS; number++) {
  // Figures that vary but are the same on every load. Report 1 gets 120 + 37 = 157 walks and 900 +
  // 211 = 1111 km; report 4 wraps round to 900 + 844 % 700 = 1044 km. Walks stay within 120 to
  // 209, kilometres within 900 to 1599.
  const [walks, kilometres] = [120 + ((number * 37) % 90), 900 + ((number * 211) % 700)];
  // One report a day, appended oldest first: report 1 is 24 × 32 = 768 hours old, report 30 is 72.
  // The added 3 keeps them all older than the letters above, the last of which is 44 hours old.
  // The list as a whole is therefore not sorted by age.
  LETTERS.push({
    hoursAgo: 24 * (REPORTS + 3 - number),
    from: 'reports@trail.test',
    subject: `Route report ${String(number).padStart(2, '0')}`,
    text: `Yesterday ${walks} walks were recorded, ${kilometres} km in all.`,
  });
}

/**
 * Kept once for the whole conversation, since the entries of THREAD hold just a speaker and a
 * text. Their order is the order of time, and later lines refer to earlier ones, so entries can't
 * be moved freely. Its 25 messages at six hours apart span 144 hours, or six days.
 */
export const THREAD_SUBJECT = 'Hut weekend in October';

/** One answers the other, six hours apart; the mailbox itself has a word too. */
export const THREAD: [from: 'pat' | 'rosa' | 'emil' | 'support', text: string][] = [
  ['pat', 'Who is in for the North Hut, on the second weekend of October?'],
  ['rosa', 'Me! How many beds do they have?'],
  ['pat', 'Twenty, and fourteen are still free.'],
  ['emil', 'Count me in, if there is a train.'],
  ['rosa', 'There is one at 7:12, with a change in the valley.'],
  ['emil', 'Seven twelve in the morning?'],
  ['rosa', 'The mountain is not going to walk to you.'],
  ['pat', 'I have asked the people of Trail which way is best with snow on the ridge.'],
  ['support', 'Take the mill path. It adds forty minutes and stays below the snow line until November.'],
  ['pat', 'That settles it. Mill path.'],
  ['emil', 'What do we eat?'],
  ['rosa', 'Soup on Saturday. Bring bread.'],
  ['emil', 'How much bread?'],
  ['rosa', 'All of it.'],
  ['pat', 'The hut asks for sleeping bags, no blankets this year.'],
  ['emil', 'Mine is from 1998 and smells like it.'],
  ['rosa', 'Then you sleep by the window.'],
  ['pat', 'Weather looks fair until Sunday noon.'],
  ['rosa', 'So we leave after breakfast.'],
  ['emil', 'Is there coffee?'],
  ['pat', 'There is a kettle. Bring the coffee.'],
  ['rosa', 'I bring the coffee. Emil has the bread.'],
  ['emil', 'Emil has all of the bread.'],
  ['pat', 'Booked: fourteen beds. See you on the platform.'],
  ['rosa', 'See you there!'],
];

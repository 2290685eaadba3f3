/*
 * Holds the sample conversations as plain data, with no logic of its own. A scene has an age in
 * hours and lines, each a pair of the speaker's uid and what is sent: a text, an attachment from
 * attachments.ts, or a content object with its type. The lists run from the oldest scene to the
 * newest. Several texts quote numbers from the attachments or from each other, so they have to be
 * changed together.
 */
import { ContentType } from '../im/protocol';
import { CHART, CHECKLIST, DAWN, DUSK, INTERVIEWS, SIGN_UPS } from './attachments';
import { SAMPLE_SHARES } from './sampleIds';
import type { Scene } from './script';

/**
 * The two summary cards carry nothing but a share id, so what they point to must exist under the
 * ids in SAMPLE_SHARES.
 */
export const EVERYONE: Scene[] = [
  {
    hoursAgo: 120,
    lines: [
      ['ann', '欢迎 @李明 加入 Acme！他会负责 Trail 的前端。Please say hello to Li Ming.'],
      ['bo', 'Welcome! The good coffee is on the second floor. ☕'],
      ['chen', '欢迎欢迎 🎉'],
      ['liming', '谢谢大家，请多关照。'],
    ],
  },
  {
    hoursAgo: 53,
    lines: [
      ['ann', { type: ContentType.summaryCard, share_id: SAMPLE_SHARES.route }],
      ['chen', { type: ContentType.summaryCard, share_id: SAMPLE_SHARES.interviews }],
    ],
  },
  {
    hoursAgo: 52,
    lines: [
      ['helper', '**本周提醒**\n\n- 周四 14:00 设计评审\n- 周五 17:00 前提交报销单\n- 下周一办公室网络维护'],
      ['chen', '收到。周五下班后有人想去爬山吗？'],
      ['liming', '算我一个。'],
    ],
  },
];

/**
 * Split in two so that the threads fit between: this talk opens 49 hours ago and announces them,
 * RELEASE_NOTES follows at 47 and PRESS_KIT at 30, and the second part closes at 26. Its 10 %
 * repeats a line of CHECKLIST.
 */
export const LAUNCH: Record<'before' | 'after', Scene[]> = {
  before: [
    {
      hoursAgo: 49,
      lines: [
        ['ann', 'Trail 2.0 goes out on the 14th. Here is everything that stands between us and that day.'],
        ['ann', CHECKLIST],
        ['bo', 'Shorter than I feared. I take the press kit if you take the release notes.'],
        ['ann', 'Deal. One thread for each, so this stays readable.'],
      ],
    },
  ],
  after: [
    {
      hoursAgo: 26,
      lines: [
        ['bo', 'The store has approved the build. 🚀'],
        ['ann', 'On the first try! Then we start with 10 % on Tuesday morning.'],
      ],
    },
  ],
};

/**
 * Belongs to the time between the two parts of LAUNCH, where one speaker takes on the release
 * notes and asks for a thread for each task.
 */
export const RELEASE_NOTES: Scene = {
  hoursAgo: 47,
  lines: [
    [
      'ann',
      '## Trail 2.0\n\n- **Offline maps** are one tap away\n- Walking times now count the climb\n- A dark theme for early starts',
    ],
    ['bo', 'Good. I would lead with the walking times, that is what people write to us about.'],
    ['ann', 'True. Swapped, and sent to Chen for the Chinese version.'],
  ],
};

/**
 * The other thread announced in LAUNCH. Its age must stay below 49 hours and above 26, or it would
 * come before its announcement or after the store's approval.
 */
export const PRESS_KIT: Scene = {
  hoursAgo: 30,
  lines: [
    ['bo', 'For the header I would take this one:'],
    ['bo', DUSK],
    ['ann', 'Lovely. Do we have it at twice the size for print?'],
    ['bo', 'Tonight.'],
  ],
};

/**
 * The walking time stands here as a formula, as Python and as a worked answer, which must agree:
 * 12 / 5 + 900 / 600 = 2.4 + 1.5 = 3.9 hours. Backslashes are doubled so that one of each reaches
 * the formula.
 */
export const ANN_AND_CHEN: Scene[] = [
  {
    hoursAgo: 75,
    lines: [
      ['chen', 'Ann，访谈做完了，记录整理在这里。'],
      ['chen', INTERVIEWS],
      ['ann', '谢谢！最让你意外的是哪一点？'],
      ['chen', '大家都是**先看爬升，再看距离**。我们的卡片正好反过来。'],
      ['ann', 'Then the card is wrong, not the people. 我们改。'],
    ],
  },
  {
    hoursAgo: 5,
    lines: [
      ['chen', '步行时间我想这样估算，d 是距离（公里），h 是爬升（米）：\n\n$$t = \\frac{d}{5} + \\frac{h}{600}$$'],
      ['chen', '```python\ndef walking_hours(distance_km, climb_m):\n    return distance_km / 5 + climb_m / 600\n```'],
      ['ann', '所以 12 公里、900 米爬升，差不多四个小时？'],
      ['chen', '对，3.9 小时，不算休息。上周日实际走了 4 小时 10 分，封面就是照着那天早上画的：'],
      ['chen', DAWN],
      ['ann', '真好看。下次叫上我 🙂'],
    ],
  },
];

/**
 * The growth follows from weeks three to six of the sign-ups: 149 / 66 is about 2.26, and its cube
 * root about 1.31, hence 31 % a week. Week four, with 91, is the first rise after that low.
 */
export const ANN_AND_BO: Scene[] = [
  {
    hoursAgo: 28,
    lines: [
      ['bo', 'Got a minute? The beta numbers are in.'],
      ['ann', 'Go on.'],
      ['bo', CHART],
      ['bo', SIGN_UPS],
      [
        'bo',
        'From 66 to 149 in three weeks, so the weekly growth is $r = \\sqrt[3]{\\frac{149}{66}} - 1 \\approx 31\\%$.',
      ],
      ['ann', 'Week four is when we dropped the forced account, right?'],
      [
        'bo',
        'Exactly.\n\n| Step | Before | After |\n| --- | ---: | ---: |\n| Opened a route | 48 % | 81 % |\n| Saved one | 19 % | 34 % |',
      ],
    ],
  },
  {
    hoursAgo: 2,
    lines: [
      ['ann', 'How do you count "saved"? I want to quote it correctly.'],
      [
        'bo',
        "```sql\nselect count(distinct user_id)\nfrom events\nwhere name = 'route_saved'\n  and created_at >= now() - interval '7 days';\n```",
      ],
      ['ann', 'People, not routes. Good, thanks.'],
      ['bo', 'Also, Chen taught me a phrase for the launch: 一路顺风. Did I get it right?'],
      ['ann', '完全正确 👍 It means "may the wind be with you all the way".'],
      ['bo', 'Lunch at half past twelve?'],
    ],
  },
];

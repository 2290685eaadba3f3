/*
 * Fills one group with a scripted chat that runs from 52 hours ago until the last hour.
 * playShowcase works through five scenes and hands each a Stage: the shared room and group, and a
 * say function whose clock begins at that scene. Messages are stored as they are said, so the
 * order of the calls is the order of the chat. What say returns is the stored message, which later
 * steps need to revoke, edit, answer, react to or open a thread from.
 */
import type { Group } from '../../domain/groups';
import { editMessage, revokeMessage, toggleReaction } from '../../domain/messageChanges';
import { vercodeOf } from '../../domain/profiles';
import { groupRoom, type Room, threadRoom } from '../../domain/rooms';
import { createThread } from '../../domain/threadChanges';
import { isoTime } from '../../domain/time';
import { ContentType } from '../../im/protocol';
import type { Service } from '../../service';
import type { StoredMessage } from '../../store/MessageLog';
import { type Attachment, DAWN, DUSK } from '../attachments';
import { SAMPLE_BOT, SAMPLE_DOCUMENTS, SAMPLE_SPACES, SAMPLE_THREADS } from '../sampleIds';
import { attachmentPayload, markRead, type Say, talkIn, upload } from '../script';
import {
  FIRST_VOICE,
  MAP,
  ONE_DAY,
  POSTER,
  PRINT_ORDER,
  ROUTE,
  SECOND_VOICE,
  SUNRISE,
  WALL_TEXTS,
  waveform,
} from './media';
import { checklistCard, documentCard, forwarded, mentioningLis, notice, replyTo, text } from './payloads';
import { STAR, SUN } from './stickers';

const HOUR = 3600;
const UNKNOWN_TYPE = 777;

/**
 * What a scene gets to work with. Room and group stay the same for all the scenes, while start and
 * say are made anew for each.
 */
interface Stage {
  service: Service;
  room: Room;
  group: Group;
  /** When the scene begins. */
  start: number;
  /**
   * Sends as the given uid, either a plain string or a whole payload, and returns the stored
   * message.
   */
  say: Say;
}

/** Five people prepare an exhibition, and use every kind of message on the way. */
export function playShowcase(service: Service, group: Group, now: number): void {
  const room = groupRoom(group);
  // Hours before now, oldest first, because the history is expected in the order of time. A new
  // scene belongs where its hour fits, with enough room for the one before it to end. `as const`
  // keeps each pair a tuple, so that the loop gets a number and a function.
  const scenes = [
    [52, backFromTheRidge],
    [29, paperwork],
    [25, oddities],
    [4, lastPreparations],
    [1, thePoster],
  ] as const;
  for (const [hoursAgo, scene] of scenes) {
    // For 29 hours this is now - 104,400 seconds.
    const start = now - hoursAgo * HOUR;
    scene({ service, room, group, start, say: talkIn(service, room, start) });
  }
  // Comes after the last scene so that it covers every message of the group, whose unread count is
  // expected to be 0. The packing thread is a room of its own and is marked where it is filled.
  markRead(service, room);
}

/**
 * Toggles once for each uid, so a list should name nobody twice for the same emoji.
 */
function react({ service, room }: Stage, message: StoredMessage, emoji: string, uids: string[]): void {
  for (const uid of uids) toggleReaction(service, room, message.id, uid, emoji);
}

/**
 * The length is fixed at 2 whatever the recording is, and the syllables only shape the waveform. A
 * recording of another length needs its own timeTrad.
 */
function voice(service: Service, recording: Attachment, syllables: number) {
  return { type: ContentType.voice, url: upload(service, recording).url, timeTrad: 2, waveform: waveform(syllables) };
}

/**
 * Serves both sticker types, which differ here only in their type number. The animation is
 * uploaded at each call, and the payload carries its URL.
 */
function sticker(service: Service, type: number, animation: Attachment, placeholder: string) {
  return { type, url: upload(service, animation).url, category: 'weather', format: 'json', placeholder };
}

function backFromTheRidge(stage: Stage): void {
  const { service, say } = stage;
  say('sam', 'Good morning! **One Day on the Ridge** opens on Friday. Tess, did you get the pictures?');
  say('tess', 'Nineteen hours beside one tripod. Here is the whole day:');
  const images = ONE_DAY.map((picture) => upload(service, picture));
  // The first picture's fields stand at the top level as well, beside the full list in images.
  say('tess', { type: ContentType.image, ...images[0], images });
  say('li1', '太美了！最后一张是月亮吗？[有品位]');
  say('tess', 'It is. And the sunrise, in three seconds:');
  // The cover is an upload of its own. The 3 seconds are written by hand and agree with the
  // message before, so both change if the film does.
  say('tess', { type: ContentType.video, ...upload(service, SUNRISE), cover: upload(service, DAWN).url, second: 3 });
  say('li2', sticker(service, ContentType.sticker, SUN, 'Sun'));
  say('wang', '上山的路线我做成了动图，可以放在入口的屏幕上。');
  say('wang', { type: ContentType.gif, ...upload(service, ROUTE) });
  say('sam', voice(service, FIRST_VOICE, 7));
  say('tess', voice(service, SECOND_VOICE, 11));
  say('sam', 'Then it is settled. This is where we hang them:');
  say('sam', {
    type: ContentType.location,
    title: 'The Old Boathouse',
    address: '12 River Walk',
    lng: 120.1551,
    lat: 30.2741,
    img: upload(service, MAP).url,
  });
}

function paperwork({ service, say, start }: Stage): void {
  say('sam', 'Everything in one place, so that nobody has to search.');
  say('sam', documentCard(service, SAMPLE_DOCUMENTS.doc));
  say('li1', documentCard(service, SAMPLE_DOCUMENTS.board));
  say('tess', documentCard(service, SAMPLE_DOCUMENTS.sheet));
  say('wang', documentCard(service, SAMPLE_DOCUMENTS.html));
  say('tess', documentCard(service, SAMPLE_DOCUMENTS.secret));
  say('tess', 'Wrong chat. Sam, you have seen nothing.');
  say('li2', { ...attachmentPayload(service, WALL_TEXTS), caption: 'The wall texts, ready for proofreading.' });

  // Built first because it becomes an entry of the next forwarded chat, which gives one forward
  // inside another. It begins 20 hours before the scene and the outer one 3 hours before, so the
  // 17 hours between them bear out the "yesterday" in li1's line.
  const atThePrinter = forwarded(service, start - 20 * HOUR, [
    ['wang', text('哑光纸周三能到，来得及。')],
    ['li1', text('好，那就全部用哑光纸。')],
  ]);
  say('li1', 'For those who missed why we print on matt paper:');
  say(
    'li1',
    forwarded(service, start - 3 * HOUR, [
      ['tess', text('The dusk picture mirrors every lamp in the room.')],
      ['tess', attachmentPayload(service, DUSK)],
      ['li1', text('I asked 王明 about **matt** paper yesterday:')],
      ['li1', atThePrinter],
      ['tess', attachmentPayload(service, PRINT_ORDER)],
    ]),
  );
  say('sam', 'Who knows the printer?');
  // The name is a copy of the one that wang's account is created with, so a change there has to be
  // made here too, and in the screenshot notice below.
  say('li1', { type: ContentType.contactCard, uid: 'wang', name: '王明[外包]', vercode: vercodeOf(service, 'wang') });
  say('tess', 'And our sponsor asks us into their space:');
  say('tess', {
    type: ContentType.spaceInvitation,
    code: 'acme-open',
    inviter: 'ann',
    inviter_name: 'Ann Lee',
    org_id: SAMPLE_SPACES.acme,
    org_name: 'Acme',
  });
}

/** What this client can't or mustn't show, and the notices. */
function oddities({ service, room, say }: Stage): void {
  // The uids stand in the order of the placeholders: tess for {0}, olive for {1}.
  const request = notice(service, ContentType.joinRequest, '{0} would like to add {1} to the group', ['tess', 'olive']);
  say('tess', { ...request, invite_no: 'showcase-1' });
  say('tess', 'The code for the side door, for your phones only:');
  say('tess', text('The door code is 4711.', { flame: 1, flame_second: 10 }));
  say('wang', { type: ContentType.screenshotTaken, from_uid: 'wang', from_name: '王明[外包]' });
  // The inner say runs first, so the message is already stored when it is revoked, by its own
  // sender.
  revokeMessage(service, room, say('sam', 'I would have guessed that one.'), 'sam');
  say('wang', '我在试印厂的新系统，下面几条可能显示不出来。');
  // This message and the next two are the three that li2 counts at the end of the scene. Adding or
  // removing one makes that line wrong.
  say('wang', { type: ContentType.encrypted, content: 'bm90IGZvciB0aGlzIGNsaWVudA==' });
  // The name comes after the spread so that it replaces the real one. An object where a string
  // belongs makes the file message malformed on purpose.
  say('wang', { ...attachmentPayload(service, PRINT_ORDER), name: {} });
  say('wang', { type: UNKNOWN_TYPE, content: 'A proof from the printer' });
  say('li2', 'Three out of three. 😄');
}

function lastPreparations(stage: Stage): void {
  const { service, group, say, start } = stage;
  say('sam', '@Helper how far apart do five prints hang on a wall of 9 m?');
  say(SAMPLE_BOT, 'Reading the floor plan…');
  say(SAMPLE_BOT, 'Measuring the frames…');
  // Five frames take 6 of the 9 m, and the 3 m left over make six gaps of 0.5 m. Backslashes are
  // doubled so that the formula arrives with single ones.
  say(SAMPLE_BOT, 'Five frames of 1.2 m leave six gaps of **50 cm**:\n\n$$g = \\frac{9 - 5 \\cdot 1.2}{6} = 0.5$$');
  // The hooks come out at 1.1, 2.8, 4.5, 6.2 and 7.9 m. The last frame then ends at 8.5 m, which
  // leaves the same 0.5 m to the end of the wall.
  say('li2', 'I checked it, and marked the hooks:\n\n```python\nhooks = [0.5 + 0.6 + i * 1.7 for i in range(5)]\n```');
  say(SAMPLE_BOT, checklistCard('Ready for Friday', { Prints: '5 of 5', Frames: '5 of 5', Guests: '64' }));
  say('tess', { type: ContentType.summaryMade, from_uid: 'tess', from_name: 'Tess Vale' });
  // The counts are plain literals and aren't worked out from the chat. The time range is derived:
  // this scene starts 4 hours ago, so 48 hours before it is 52 hours ago, the very start of the
  // first scene.
  say('tess', {
    type: ContentType.summaryCard,
    task_id: 1,
    task_no: 'showcase-week',
    title: 'The week before the opening',
    source_name: group.name,
    source_count: 1,
    participant_count: 5,
    total_msg_count: 42,
    preview: 'Five prints on matt paper, 50 cm apart. The opening is on Friday at 18:00, at the Old Boathouse.',
    time_range_start: isoTime(start - 48 * HOUR),
    time_range_end: isoTime(start),
    summary_mode: 1,
    space_id: SAMPLE_SPACES.showroom,
  });
  say('tess', notice(service, ContentType.summaryTip, '{0}总结了群聊内容', ['tess']));
  // The question is said in the group first, and its stored message becomes the source of the
  // thread.
  packingThread(stage, say('li1', 'What do we have to bring on Friday?'));
}

/**
 * Opens a thread a minute after the source message and starts the talk in it another minute later,
 * so that its times follow the question that it grew from.
 */
function packingThread({ service, group }: Stage, source: StoredMessage): void {
  const timestamp = source.timestamp + 60;
  const thread = createThread(service, group, 'li1', {
    name: 'Packing list',
    shortId: SAMPLE_THREADS.packingList,
    source,
    timestamp,
  });
  // Sets the whole list in place of what createThread put there. The three are those who speak in
  // the thread.
  thread.members = ['li1', 'sam', 'tess'];
  const room = threadRoom(service, thread);
  const say = talkIn(service, room, timestamp + 60);
  say('li1', '- [x] Spirit level\n- [x] White gloves\n- [ ] Ladder');
  say('sam', 'I bring the ladder.');
  say('tess', 'And I the glasses, sixty-four and a few to drop.');
  // Needed besides the call in playShowcase, which only covers the group's room.
  markRead(service, room);
}

function thePoster(stage: Stage): void {
  const { service, room, say } = stage;
  say('sam', mentioningLis('Who does what:\n\n- @Li hangs the prints\n- @Li minds the lights', ['li1', 'li2']));
  say(
    'tess',
    '| Print | Size | Price |\n| --- | --- | ---: |\n| Large | 120 × 75 cm | $240 |\n| Postcard | 15 × 10 cm | $3 |',
  );

  const blocks = [
    { type: 'text', text: 'The poster is back from the printer:' },
    { type: 'image', ...upload(service, POSTER) },
    { type: 'text', text: 'The order for the frames is attached.' },
    { type: 'file', ...upload(service, PRINT_ORDER), extension: 'csv', mime: 'text/csv' },
  ];
  // The same message as one line of text, written by hand: the image becomes [图片], the file [文件]
  // and its name. It has to be kept in step with the blocks.
  const plain = 'The poster is back from the printer:[图片]The order for the frames is attached.[文件] print-order.csv';
  say('wang', { type: ContentType.richText, content: blocks, plain });
  say('li2', sticker(service, ContentType.emojiSticker, STAR, 'Star'));

  // Said with the wrong hour and then edited by its sender to 18:00, the hour in the group's
  // notice. The message is kept because it gets a reaction at the end, after the edit.
  const doors = say('tess', 'Doors open at 17:00.');
  editMessage(service, room, doors, 'tess', text('Doors open at 18:00. Directions: https://boathouse.example/visit'));
  const question = say('li1', 'Will you say a few words, @Sam Rivers?');
  // The reply is built from the stored question, so the question has to be sent first.
  const answer = say(
    'sam',
    replyTo(service, question, 'Three sentences, and then the bar opens. Thank you, everybody! 🎉'),
  );
  react(stage, answer, '👍', ['tess', 'li1', 'wang']);
  react(stage, answer, '🎉', ['li2']);
  react(stage, doors, '👍', ['sam']);
}

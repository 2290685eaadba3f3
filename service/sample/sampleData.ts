import { createCategory } from '../domain/categories';
import { follow, followListOf, groupChannel } from '../domain/followLists';
import { befriend } from '../domain/friends';
import { invites } from '../domain/invites';
import { leaveUnread } from '../domain/reading';
import { finishReminders } from '../domain/reminders';
import { ChannelType, directRoom, groupRoom, type Room, threadRoom } from '../domain/rooms';
import { hashPassword } from '../domain/secrets';
import { type Space, SpaceRole, spaces } from '../domain/spaces';
import { createThread } from '../domain/threadChanges';
import { threadChannelId } from '../domain/threads';
import { nowInSeconds } from '../domain/time';
import { BOT_FATHER, createUser } from '../domain/users';
import type { Service } from '../service';
import { admitSampleIdentities } from '../sso/provider';
import { ANN_AND_BO, ANN_AND_CHEN, EVERYONE, LAUNCH, PRESS_KIT, RELEASE_NOTES } from './chats';
import { DESIGN } from './designChat';
import { addHarbor } from './harbor';
import { addLibrary } from './library';
import { addReference } from './reference';
import {
  SAMPLE_BOT,
  SAMPLE_CATEGORIES,
  SAMPLE_GROUPS,
  SAMPLE_PASSWORD,
  SAMPLE_SPACES,
  SAMPLE_THREADS,
} from './sampleIds';
import { addGroup, markRead, play, type Scene, startOf } from './script';
import { addShowroom } from './showroom/showroom';
import { addVoiceAndSecrets } from './voiceAndSecrets';
import { addWorkshop } from './workshop/workshop';

const ANNS_UNREAD_IN_DESIGN = 30;

const PEOPLE = { ann: 'Ann Lee', bo: 'Bo Berg', chen: '陈晨', liming: '李明', nora: 'Nora New' };

let passwordHash: Promise<string> | undefined;

/** Returns the function that fills an empty state. The slow step, the password's hash, is done once for a process. */
export async function prepareSampleData(): Promise<(service: Service) => void> {
  passwordHash ??= hashPassword(SAMPLE_PASSWORD);
  const hash = await passwordHash;
  return (service) => {
    addPeople(service, hash);
    admitSampleIdentities(service);
    addSpaces(service);
    addReference(service);
    addChats(service);
    addAnnsFollowList(service);
    addVoiceAndSecrets(service);
    addLibrary(service);
    addShowroom(service, hash);
    addWorkshop(service, hash);
    addHarbor(service, hash);
    finishReminders(service, () => true);
  };
}

function addPeople(service: Service, passwordHash: string): void {
  for (const [uid, name] of Object.entries(PEOPLE))
    createUser(service, { uid, name, email: `${uid}@acme.test`, passwordHash });
  const description = 'Counts the words of whatever you write.';
  createUser(service, { uid: SAMPLE_BOT, name: 'Helper', robot: true, creatorUid: 'ann', description });
  // Somebody has to fill the full space. She has no password, so nobody can sign in as her.
  createUser(service, { uid: 'olive', name: 'Olive Hart' });
  createUser(service, { uid: BOT_FATHER, name: 'BotFather', robot: true });
  for (const friend of ['bo', 'chen', SAMPLE_BOT]) befriend(service, 'ann', friend);
}

function addSpaces(service: Service): void {
  const { owner, admin, member } = SpaceRole;
  function add(
    inviteCode: string,
    roles: Record<string, number>,
    fields: Pick<Space, 'id' | 'name' | 'description'> & Partial<Space>,
  ) {
    const members = Object.entries(roles).map(([uid, role]) => ({ uid, role }));
    spaces(service).set(fields.id, { needsApproval: false, maxUsers: 0, applicants: [], members, ...fields });
    invites(service).set(inviteCode, { spaceId: fields.id });
  }
  add(
    'acme-open',
    { ann: owner, bo: admin, chen: member, liming: member, [SAMPLE_BOT]: member },
    { id: SAMPLE_SPACES.acme, name: 'Acme', description: 'We make Trail, the planner for weekend hikes.' },
  );
  add(
    'blue-ask',
    { chen: owner, ann: member },
    { id: SAMPLE_SPACES.blueLab, name: 'Blue Lab', description: '周末做点小实验。', needsApproval: true },
  );
  add(
    'full-house',
    { olive: owner },
    { id: SAMPLE_SPACES.fullHouse, name: 'Full House', description: 'Every seat is taken.', maxUsers: 1 },
  );
}

/** From the quietest chat to the liveliest, which is the order of the list from its end. */
function addChats(service: Service): void {
  const now = nowInSeconds();
  const { design, launch, everyone } = SAMPLE_GROUPS;
  const spaceId = SAMPLE_SPACES.acme;
  const team: [string, ...string[]] = ['ann', 'bo', 'chen', 'liming'];
  const notice = 'Critique is on Thursdays at 14:00. Bring unfinished work.';
  const designGroup = addGroup(service, { no: design, spaceId, name: 'Design', notice }, team);
  const launchGroup = addGroup(service, { no: launch, spaceId, name: 'Launch', notice: '' }, ['ann', 'bo']);
  const everyoneGroup = addGroup(service, { no: everyone, spaceId, name: '全员', notice: '公司通知都发在这里。' }, [
    ...team,
    SAMPLE_BOT,
  ]);

  function playAndRead(room: Room, scenes: Scene[]): void {
    play(service, room, scenes, now);
    markRead(service, room);
  }
  function addThread(shortId: string, name: string, creator: string, scene: Scene): void {
    const thread = createThread(service, launchGroup, creator, { shortId, name, timestamp: startOf(scene, now) - 60 });
    thread.members = ['ann', 'bo'];
    playAndRead(threadRoom(service, thread), [scene]);
  }

  playAndRead(groupRoom(everyoneGroup), EVERYONE);
  playAndRead(groupRoom(launchGroup), LAUNCH.before);
  addThread(SAMPLE_THREADS.releaseNotes, 'Release notes', 'ann', RELEASE_NOTES);
  addThread(SAMPLE_THREADS.pressKit, 'Press kit', 'bo', PRESS_KIT);
  playAndRead(groupRoom(launchGroup), LAUNCH.after);
  playAndRead(directRoom('ann', 'chen'), ANN_AND_CHEN);
  playAndRead(directRoom('ann', 'bo'), ANN_AND_BO);
  playAndRead(groupRoom(designGroup), DESIGN);

  leaveUnread(service, groupRoom(designGroup), 'ann', ANNS_UNREAD_IN_DESIGN);
}

function addAnnsFollowList(service: Service): void {
  const list = followListOf(service, 'ann', SAMPLE_SPACES.acme);
  const product = createCategory(list, 'Product', SAMPLE_CATEGORIES.product);
  const people = createCategory(list, 'People', SAMPLE_CATEGORIES.people);
  createCategory(list, 'Later', SAMPLE_CATEGORIES.later);

  const releaseNotes = threadChannelId({ groupNo: SAMPLE_GROUPS.launch, shortId: SAMPLE_THREADS.releaseNotes });
  follow(service, list, groupChannel(SAMPLE_GROUPS.design), product);
  follow(service, list, groupChannel(SAMPLE_GROUPS.launch), product);
  follow(service, list, { id: releaseNotes, type: ChannelType.thread });
  follow(service, list, { id: 'bo', type: ChannelType.person }, people);
}

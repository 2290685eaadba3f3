/*
 * Builds the workshop space: people and bots, apps, agent records, the Ops group with its thread
 * and webhooks, many silent groups and the pilot's cards. The accounts come first because the
 * later steps refer to them by uid. All times are counted back from one reading of the clock in
 * addWorkshop. Rooms that get messages are marked as read once they are filled.
 */
import { appBots } from '../../domain/appBots';
import { befriend } from '../../domain/friends';
import { groupRoom, threadRoom } from '../../domain/rooms';
import { SpaceRole, spaces } from '../../domain/spaces';
import { createThread } from '../../domain/threadChanges';
import { nowInSeconds } from '../../domain/time';
import { createUser } from '../../domain/users';
import type { Service } from '../../service';
import { SAMPLE_APPS, SAMPLE_SPACES, WORKSHOP } from '../sampleIds';
import { addGroup, markRead, talkIn } from '../script';
import { addAgents } from './agents';
import { addPilotsCards, addWebhooks } from './cardsAndWebhooks';

const PEOPLE = { ivy: 'Ivy Park', tom: 'Tom Hale', uma: 'Uma Rao' };
const ROOMS = 34;
const HOUR = 3600;

const { pilot, dormant } = WORKSHOP;
const spaceId = SAMPLE_SPACES.workshop;

/** A space for bots, apps, webhooks and cards. */
export function addWorkshop(service: Service, passwordHash: string): void {
  const now = nowInSeconds();
  addMembers(service, passwordHash);
  addApps(service);
  addAgents(service, now - 2 * HOUR);
  addOps(service, now - 6 * HOUR);
  addRooms(service);
  addPilotsCards(service, now - 7 * HOUR);
}

function addMembers(service: Service, passwordHash: string): void {
  for (const [uid, name] of Object.entries(PEOPLE)) {
    createUser(service, { uid, name, email: `${uid}@workshop.test`, passwordHash });
  }
  // Shared by both bots: ivy made them, and neither is given an email or a password.
  const bot = { robot: true, creatorUid: 'ivy' };
  createUser(service, { ...bot, uid: pilot, name: 'Pilot', description: 'Sends forms, tables and progress as cards.' });
  createUser(service, { ...bot, uid: dormant, name: 'Dormant' });
  // Only pilot becomes ivy's friend, and the cards are later sent in their direct chat. The
  // dormant bot is just a member of the space.
  befriend(service, 'ivy', pilot);

  const others = ['tom', 'uma', pilot, dormant].map((uid) => ({ uid, role: SpaceRole.member }));
  spaces(service).set(spaceId, {
    id: spaceId,
    name: 'Workshop',
    description: 'Where the bots do the paperwork.',
    needsApproval: false,
    maxUsers: 0,
    applicants: [],
    members: [{ uid: 'ivy', role: SpaceRole.owner }, ...others],
  });
}

function addApps(service: Service): void {
  // An app is a robot account plus a row under the same uid. Without the last argument the row is
  // empty; Rota alone carries a spaceId, that of the workshop.
  function add(uid: string, name: string, description: string, app: { spaceId?: string } = {}): void {
    createUser(service, { uid, name, description, robot: true });
    appBots(service).set(uid, app);
  }
  add(SAMPLE_APPS.weather, 'Weather', 'The forecast for wherever you are');
  add(SAMPLE_APPS.translate, 'Translate', 'Between English and Chinese');
  add(SAMPLE_APPS.rota, 'Rota', 'Who is on call this week', { spaceId });
}

function addOps(service: Service, start: number): void {
  const ops = addGroup(service, { no: WORKSHOP.ops, spaceId, name: 'Ops', notice: '' }, ['ivy', 'tom', 'uma', pilot]);
  // Counts the webhooks' ages from the start of the Ops chat, six hours ago, and not from the
  // present.
  addWebhooks(service, ops, start);
  const say = talkIn(service, groupRoom(ops), start);
  say('ivy', 'Builds and alerts land here from now on. Deploys get a thread of their own.');
  say('tom', 'Good. I have switched the alerts off until they stop crying wolf.');

  // The thread opens an hour after the group's first message, and its own first message follows a
  // minute later.
  const fields = { shortId: WORKSHOP.deploys, name: 'Deploys', timestamp: start + HOUR };
  const deploys = createThread(service, ops, 'ivy', fields);
  // The three people only, so pilot is in the group but not in the thread's list.
  deploys.members = Object.keys(PEOPLE);
  talkIn(service, threadRoom(service, deploys), start + HOUR + 60)('uma', 'Tuesday’s release is out.');
  // Group and thread are separate rooms, so each needs its own call after its last message.
  markRead(service, groupRoom(ops));
  markRead(service, threadRoom(service, deploys));
}

/** More groups than one page of Pilot's list holds. Nobody has written there, so they aren't among the chats. */
function addRooms(service: Service): void {
  for (let number = 1; number <= ROOMS; number++) {
    // Two digits keep the order of the names equal to that of the numbers: room-02 sorts before
    // room-10.
    const digits = String(number).padStart(2, '0');
    const fields = { no: `room-${digits}`, spaceId, name: `Room ${digits}`, notice: '' };
    const room = addGroup(service, fields, ['ivy', pilot]);
    // Room 02 is the one exception, so that both settings occur in the list. The change is made on
    // the object that addGroup returns.
    if (number === 2) room.botsNeedMention = true;
  }
}

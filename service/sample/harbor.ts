/*
 * Fills the service with one large sample space and one large group. Accounts come first, then the
 * space that lists them, then friendships, and last the group with its messages, since each step
 * refers to uids or records made before it. Two uids used here, "nora" and "olive", are not
 * created here and have to exist already.
 */
import { askForFriendship, befriend } from '../domain/friends';
import { GroupRole, getMember } from '../domain/groups';
import { revisedNote } from '../domain/notes';
import { vercodeOf } from '../domain/profiles';
import { groupRoom } from '../domain/rooms';
import { SpaceRole, spaces } from '../domain/spaces';
import { nowInSeconds } from '../domain/time';
import { createUser } from '../domain/users';
import type { Service } from '../service';
import { SAMPLE_GROUPS, SAMPLE_SPACES } from './sampleIds';
import { addGroup, markRead, play } from './script';

const PEOPLE = [
  { uid: 'mia', name: 'Mia Stone' },
  { uid: 'zhang', name: '张三', phone: { countryCode: '86', number: '13800000000' } },
  { uid: 'omar', name: 'Omar Reed' },
];
const BOTS = [
  { uid: 'scout', name: 'Scout', creatorUid: 'mia', description: 'Watches tides and weather.' },
  { uid: 'ledger', name: 'Ledger', creatorUid: 'omar', description: 'Keeps the books of the berths.' },
  { uid: 'gate', name: 'Gate', creatorUid: 'zhang', description: 'Lets visitors in.', asksOwner: true },
];
/**
 * Gives "001" to "120". The padding makes uids such as "m009" and "m010" sort as text in the order
 * of their numbers.
 */
const CROWD = Array.from({ length: 120 }, (_, index) => String(index + 1).padStart(3, '0'));

/** A space with enough members for lists that page, and a group with every role in it. */
export function addHarbor(service: Service, passwordHash: string): void {
  const spaceId = SAMPLE_SPACES.harbor;
  // Gives 126 accounts: three people, three bots and the crowd. Only the people are passed a
  // password hash.
  const everybody = [
    ...PEOPLE.map((person) => createUser(service, { ...person, email: `${person.uid}@harbor.test`, passwordHash })),
    ...BOTS.map((bot) => createUser(service, { ...bot, robot: true })),
    ...CROWD.map((number) => createUser(service, { uid: `m${number}`, name: `Member ${number}` })),
  ];
  // Keyed by uid; whoever is not named here becomes a plain member below.
  const roles: Record<string, number> = { mia: SpaceRole.owner, zhang: SpaceRole.admin };
  spaces(service).set(spaceId, {
    id: spaceId,
    name: 'Harbor',
    description: 'Berths, boats and the people who look after them.',
    needsApproval: false,
    maxUsers: 0,
    applicants: [],
    members: everybody.map(({ uid }) => ({ uid, role: roles[uid] ?? SpaceRole.member })),
  });
  for (const { uid, creatorUid } of BOTS) befriend(service, creatorUid, uid);
  askForFriendship(service, 'nora', { toUid: 'mia', remark: 'Hello', vercode: vercodeOf(service, 'mia') });

  // "olive" is in this group but not among the members of the space, which makes her the guest
  // from outside. The bot "gate" is left out.
  const crew = addGroup(service, { no: SAMPLE_GROUPS.crew, spaceId, name: 'Crew', notice: '' }, [
    'mia',
    'zhang',
    'omar',
    'scout',
    'ledger',
    'olive',
    ...CROWD.map((number) => `m${number}`),
  ]);
  // Space and group roles are separate: the admin of the space becomes a manager here only through
  // this line.
  getMember(crew, 'zhang').role = GroupRole.manager;
  getMember(crew, 'olive').invitedBy = 'mia';
  // The undefined stands for the former note, as a new group has none.
  crew.note = revisedNote(undefined, '# Crew rules');

  const lines: [string, string][] = [
    ['mia', 'The east pier opens on Monday.'],
    ['zhang', '泊位表已经更新。'],
    ['olive', 'Thanks for having me aboard.'],
    ['omar', 'I take the early shift.'],
  ];
  play(service, groupRoom(crew), [{ hoursAgo: 2, lines }], nowInSeconds());
  // Has to follow play, so that the messages just added are there to be marked.
  markRead(service, groupRoom(crew));
}

/*
 * Creates the people of the showroom, their space, its documents and its single group, then has
 * the group's chat played. The steps build on one another: accounts come before the friendships
 * and the space that name them, and the documents before the chat that shares them. One reading of
 * the clock serves documents and chat.
 */
import { befriend } from '../../domain/friends';
import { SpaceRole, spaces } from '../../domain/spaces';
import { nowInSeconds } from '../../domain/time';
import { createUser } from '../../domain/users';
import type { Service } from '../../service';
import { SAMPLE_BOT, SAMPLE_GROUPS, SAMPLE_SPACES } from '../sampleIds';
import { addGroup } from '../script';
import { addDocuments } from './documents';
import { playShowcase } from './showcase';

/**
 * Two people share the name Li so that mentions have to be told apart by uid.
 */
const PEOPLE = { sam: 'Sam Rivers', tess: 'Tess Vale', li1: 'Li', li2: 'Li', wang: '王明[外包]' };

/** A space apart from Ann's, whose one group holds a message of every kind. */
export function addShowroom(service: Service, passwordHash: string): void {
  const now = nowInSeconds();
  for (const [uid, name] of Object.entries(PEOPLE)) {
    createUser(service, { uid, name, email: `${uid}@showroom.test`, passwordHash });
  }
  for (const uid of ['sam', 'tess']) befriend(service, uid, SAMPLE_BOT);

  const others = ['tess', 'li1', 'li2', 'wang', SAMPLE_BOT];
  spaces(service).set(SAMPLE_SPACES.showroom, {
    id: SAMPLE_SPACES.showroom,
    name: 'Showroom',
    description: 'A small gallery by the river.',
    needsApproval: false,
    maxUsers: 0,
    applicants: [],
    members: [{ uid: 'sam', role: SpaceRole.owner }, ...others.map((uid) => ({ uid, role: SpaceRole.member }))],
  });
  // Dated an hour before the scene that shares them, which begins 29 hours ago.
  addDocuments(service, Object.keys(PEOPLE), now - 30 * 3600);

  const fields = { no: SAMPLE_GROUPS.showcase, spaceId: SAMPLE_SPACES.showroom, name: 'Showcase' };
  playShowcase(
    service,
    addGroup(service, { ...fields, notice: 'We open on Friday at 18:00.' }, ['sam', ...others]),
    now,
  );
}

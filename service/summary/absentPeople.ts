import { hasLogin } from '../domain/logins';
import type { Service } from '../service';
import { ABSENT_PERSON_WAITS_MS, accept, type Invitation, invitations } from './people';
import { submit } from './rounds';
import { settingsOf } from './settings';
import { Answer, findMember, findTask, isActive, Worker } from './tasks';

/** Lets invited people who aren't signed in take part, so that one person alone can try out a team's summary. */
export function playAbsentPeople(service: Service, now: number): void {
  if (!settingsOf(service).samplePeopleAnswer) return;
  for (const [key, invitation] of invitations(service)) {
    if (invitation.actsAt > now) continue;
    invitation.actsAt = now + ABSENT_PERSON_WAITS_MS;
    if (!playNextStep(service, invitation)) invitations(service).delete(key);
    service.store.saveSoon();
  }
}

/** Whether there is more to come. */
function playNextStep(service: Service, { taskId, uid }: Invitation): boolean {
  const task = findTask(service, taskId);
  const member = task && findMember(task, uid);
  if (!member || !isActive(task) || member.answer === Answer.declined || member.submittedAt) return false;
  if (hasLogin(service, uid)) return true;
  if (member.answer === Answer.pending) accept(service, task, uid);
  else if (member.worker === Worker.finished) submit(service, task, uid);
  return true;
}

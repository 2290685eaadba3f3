/*
 * Seeds two webhooks in the Ops group and a run of cards in the direct chat between ivy and the
 * pilot bot. Both functions take their times from the caller.
 */
import { accessCard, formCard, inKilnLook, progressCard, STEPS, tableCard } from '../../bots/pilotCards';
import type { Group } from '../../domain/groups';
import { directRoom, groupRoom } from '../../domain/rooms';
import { createWebhook, WebhookStatus } from '../../domain/webhooks';
import type { Service } from '../../service';
import { SAMPLE_SPACES, WORKSHOP } from '../sampleIds';
import { markRead, talkIn } from '../script';

const DAY = 86_400;

/** Nobody knows an address of theirs until it is reset. */
export function addWebhooks(service: Service, ops: Group, now: number): void {
  const ci = createWebhook(service, groupRoom(ops), 'ivy', { name: 'CI' });
  const alerts = createWebhook(service, groupRoom(ops), 'tom', { name: 'Alerts', status: WebhookStatus.disabled });
  // Creation can't be given a past, so the times are changed afterwards. The first webhook was
  // made nine days before now and last used eight days later.
  Object.assign(ci, { createdAt: now - 9 * DAY, callCount: 3, lastUsedAt: now - DAY });
  alerts.createdAt = now - 4 * DAY;
}

/** One card of each kind, in the standard look and then in the Kiln look. */
export function addPilotsCards(service: Service, start: number): void {
  const room = directRoom('ivy', WORKSHOP.pilot);
  const say = talkIn(service, room, start);
  const cards = [formCard(), accessCard(), tableCard(), progressCard(STEPS.length)];
  // Four cards and the same four restyled make eight messages, each tagged with the workshop's
  // space.
  for (const card of [...cards, ...cards.map(inKilnLook)]) {
    say(WORKSHOP.pilot, { ...card, space_id: SAMPLE_SPACES.workshop });
  }
  markRead(service, room);
}

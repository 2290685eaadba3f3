import { randomInt } from 'node:crypto';
import type { Service } from '../service';
import { expiringTable } from '../store/expiringTable';
import { Refusal } from './Refusal';
import { isSameSecret } from './secrets';

export type CodePurpose = 'register' | 'reset' | 'bind';

/** A little shorter than the client's countdown, so that a press at its end is never refused. */
const RESEND_AFTER_MS = 55_000;
const MAX_WRONG_TRIES = 5;

const codes = expiringTable<{ purpose: CodePurpose; code: string; sentAt: number; wrongTries: number }>(
  'oneTimeCodes',
  10 * 60_000,
);

const keyOf = (recipient: string) => recipient.trim().toLowerCase();

/** This service sends neither mail nor text messages: its log stands in for the recipient's inbox. */
export function sendCode(service: Service, recipient: string, purpose: CodePurpose): void {
  const last = codes.find(service, keyOf(recipient));
  if (last && Date.now() - last.sentAt < RESEND_AFTER_MS) {
    throw new Refusal(429, 'err.shared.rate.limited', '发送过于频繁');
  }
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  codes.add(service, keyOf(recipient), { purpose, code, sentAt: Date.now(), wrongTries: 0 });
  service.log(`Code for ${keyOf(recipient)} (${purpose}): ${code}`);
}

export function lastCodeFor(service: Service, recipient: string): string | undefined {
  return codes.find(service, keyOf(recipient))?.code;
}

/** A code serves once, for its own purpose, and not after too many guesses. */
export function spendCode(service: Service, recipient: string, purpose: CodePurpose, code: string, status = 400): void {
  const sent = codes.rows(service).get(keyOf(recipient));
  if (sent && (sent.expiresAt <= Date.now() || sent.wrongTries >= MAX_WRONG_TRIES)) {
    throw new Refusal(status, 'err.server.code.expired', '验证码已过期');
  }
  if (sent?.purpose !== purpose || !isSameSecret(sent.code, code.trim())) {
    if (sent) sent.wrongTries++;
    throw new Refusal(status, 'err.server.code.wrong', '验证码错误');
  }
  codes.rows(service).delete(keyOf(recipient));
}

import type { Complain } from '@/framework/controls/deed';
import { t } from '@/framework/text/i18n';
import { isInviteCode } from '../inviteRules';

/** Reading an invitation, looking where it leads and joining are one deed. */
export const JOIN_FAILED = 'base.joinSpace.error.joinFailedRetry';

type InviteProblem = 'required' | 'invalidInviteLink' | 'missingInviteParam' | 'invalidCode';

/** The links that this client hands out carry the code in their path. */
const CODE_IN_PATH = /\/(?:join|invite)\/([^/]+)\/?$/;

/** The invite code in what the user typed or pasted: the code itself, or a link. */
export function readInviteCode(typed: string): { code: string } | { problem: InviteProblem } {
  const text = typed.trim();
  if (!text) return { problem: 'required' };
  if (!text.includes('://') && !text.startsWith('//')) return checked(text);

  const link = URL.parse(text.startsWith('//') ? `https:${text}` : text);
  if (!link) return { problem: 'invalidInviteLink' };
  const code = link.searchParams.get('invite') || CODE_IN_PATH.exec(link.pathname)?.[1];
  return code ? checked(code) : { problem: 'missingInviteParam' };
}

/** For every field that asks for an invitation. Undefined once the user has been told what is wrong with theirs. */
export function takeInviteCode(typed: string, complain: Complain): string | undefined {
  const read = readInviteCode(typed);
  if ('code' in read) return read.code;
  const tone = read.problem === 'required' ? 'warning' : 'error';
  complain(t(`base.joinSpace.validation.${read.problem}`), { tone });
  return undefined;
}

const checked = (code: string) => (isInviteCode(code) ? { code } : { problem: 'invalidCode' as const });

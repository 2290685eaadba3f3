import { isInviteCode } from '../inviteRules';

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

const checked = (code: string) => (isInviteCode(code) ? { code } : { problem: 'invalidCode' as const });

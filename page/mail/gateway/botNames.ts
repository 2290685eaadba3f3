import { UserService } from '@/contacts/profile/userService';
import { isJsonObject } from '@/imClient/frames';
import type { AgentMailbox } from './records';

/** Reads a user's profile. */
export type ProfileLookup = (uid: string) => Promise<unknown>;

/** Never rejects: a bot without a readable profile goes by the fallback. */
export async function resolveBotDisplayName(botId: string, fallback: string, lookUp: ProfileLookup): Promise<string> {
  const uid = botId.trim();
  if (!uid) return fallback;
  const profile = await lookUp(uid).catch(() => undefined);
  return profileName(profile) || fallback;
}

/** Gives each connected mailbox the profile name of its bot as `agentName`. */
export function resolveAgentMailboxBotNames(
  mailboxes: AgentMailbox[],
  lookUp: ProfileLookup = (uid) => UserService.getUserProfile(uid),
): Promise<AgentMailbox[]> {
  return Promise.all(
    mailboxes.map(async (mailbox) => {
      const { connectState, botId } = mailbox;
      if (connectState !== 'connected' || !botId) return mailbox;
      return { ...mailbox, agentName: await resolveBotDisplayName(botId, nameWithoutProfile(mailbox), lookUp) };
    }),
  );
}

function profileName(profile: unknown): string {
  return isJsonObject(profile) && typeof profile.name === 'string' ? profile.name.trim() : '';
}

function nameWithoutProfile({ agentName, botId, address }: AgentMailbox): string {
  const name = agentName?.trim();
  return name && name !== botId ? name : address.split('@')[0] || address;
}

import { namesOf } from '@/im/channels/channelName';
import type { Subscriber } from '@/imClient/records';

/** Somebody whom a webhook can mention. */
export interface WebhookMemberOption {
  uid: string;
  name: string;
  /** All by which they are found. */
  names?: readonly string[];
  isBot: boolean;
}

interface Candidates {
  members: readonly Subscriber[];
  isBot(member: Subscriber): boolean;
  self: { uid: string; name: string };
  /** One of them who has left the group stays in the list, or could never be taken out. */
  mentionUids: readonly string[];
}

/** By uid: the members in their order, then the viewer, then whoever else is chosen. */
export function buildMemberOptions({ members, isBot, self, mentionUids }: Candidates) {
  const options = new Map<string, WebhookMemberOption>();
  const add = (uid: string, names: readonly string[], isBot = false) => {
    if (uid && !options.has(uid)) options.set(uid, { uid, name: names[0] || uid, names, isBot });
  };
  for (const member of members) add(member.uid, namesOf(member), isBot(member));
  add(self.uid, [self.name]);
  for (const uid of mentionUids) add(uid, [uid]);
  return options;
}

export function filterMemberOptions(options: WebhookMemberOption[], query: string, locale: string) {
  const wanted = query.trim().toLocaleLowerCase(locale);
  const matches = (name: string) => name.toLocaleLowerCase(locale).includes(wanted);
  return wanted ? options.filter(({ name, names = [name] }) => names.some(matches)) : options;
}

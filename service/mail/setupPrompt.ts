import type { Bot } from '../bots/bot';
import { getUser } from '../domain/users';
import type { Call } from '../http/api';
import type { Service } from '../service';
import { table } from '../store/table';
import { isSameAddress } from './addresses';
import { authorizationLink, startAuthorization } from './authorizations';
import { mailboxesOf } from './mailboxes';

/** The origin at which each user has last looked at their mailboxes: a bot's links lead there. */
const pages = table<string>('mailPages');

export function rememberPage({ service, uid, origin }: Call): void {
  pages(service).set(uid, origin);
}

/** The commands in the prompt that the mailbox page gives out, in either of its two forms. */
const MAILBOX = /\s--mailbox\s+(\S+)/;
const SPACE = /\s--space(?:-id)?\s+(\S+)/;

/** Lets a bot take that prompt from its owner: it asks for the mailbox and says where to approve that. */
export function withMailSetup(service: Service, uid: string, bot: Bot): Bot {
  return {
    ...bot,
    async answer(question, voice) {
      const [address, spaceId] = [MAILBOX, SPACE].map((pattern) => pattern.exec(question.text)?.[1]);
      if (!question.fromOwner || !address || !spaceId) return bot.answer(question, voice);
      voice.say(askForMailbox(service, uid, address, spaceId));
    },
  };
}

function askForMailbox(service: Service, botId: string, address: string, spaceId: string): string {
  const owner = getUser(service, botId).creatorUid ?? '';
  const isThere = mailboxesOf(service, { uid: owner, spaceId }).some((mailbox) =>
    isSameAddress(mailbox.address, address),
  );
  const origin = pages(service).get(owner);
  if (!isThere || !origin) return `I can't find your mailbox ${address}. Copy the prompt anew from its row under Mail.`;
  const link = authorizationLink(origin, startAuthorization(service, { botId, spaceId }), address);
  return `Open this link to connect me to ${address}:\n\n${link}`;
}

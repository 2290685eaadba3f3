interface Standing {
  isSelf: boolean;
  isExternal: boolean;
  inSpace: boolean;
  isBot: boolean;
  isFriend: boolean;
  hasVercode: boolean;
}

type Footer = 'none' | 'externalHint' | 'sendMessage' | 'addBot' | 'addFriend';

/** What a profile offers at its foot. Within a space every person may be written to; a bot has to be added first. */
export function footerOf({ isSelf, isExternal, inSpace, isBot, isFriend, hasVercode }: Standing): Footer {
  if (isSelf) return 'none';
  if (isExternal) return 'externalHint';
  if (isFriend || (inSpace && !isBot)) return 'sendMessage';
  if (isBot) return 'addBot';
  return hasVercode ? 'addFriend' : 'none';
}

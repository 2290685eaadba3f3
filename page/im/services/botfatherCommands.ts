/** The commands of the bot manager, and the analytics event of each. "/newbot" is reported as a bot's creation. */
const BOTFATHER_COMMAND_EVENTS = [
  ['/quickstart', 'botfather_quickstart_viewed'],
  ['/setname', 'bot_profile_edited'],
  ['/setdescription', 'bot_profile_edited'],
  ['/mybots', 'bot_list_viewed'],
  ['/token', 'bot_token_managed'],
  ['/revoke', 'bot_token_managed'],
  ['/deletebot', 'bot_deleted'],
  ['/connect', 'bot_connect_prompt_got'],
  ['/disconnect', 'bot_agent_disconnected'],
  ['/pending', 'bot_friend_request_handled'],
  ['/approve', 'bot_friend_request_handled'],
  ['/reject', 'bot_friend_request_handled'],
  ['/help', 'botfather_help_viewed'],
  ['/cancel', 'botfather_command_cancelled'],
  ['/install', 'chrome_plugin_install_triggered'],
] as const;

/** Within a space its id carries the space's prefix. */
export function isBotfatherChannelID(channelId: string): boolean {
  return channelId === 'botfather' || channelId.endsWith('_botfather');
}

export function matchesCommandPrefix(text: string, command: string): boolean {
  return text.split(/\s/, 1)[0] === command;
}

/** Takes the trimmed text. */
export function matchBotfatherCommandEvent(text: string): string | undefined {
  if (!text.startsWith('/')) return undefined;
  const known = BOTFATHER_COMMAND_EVENTS.find(([command]) => matchesCommandPrefix(text, command));
  return known?.[1] ?? 'botfather_command_sent';
}

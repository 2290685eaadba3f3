import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import { parseForeignJson } from '@/imClient/foreignJson';
import type { ChannelInfo } from '@/imClient/records';
import { recordsOf } from '@/messages/payload';
import { stripInvisibleChars } from '../text/serializeEditor';

export interface BotCommand {
  /** With its slash. */
  command: string;
  description: string;
}

/** Only the chat with a bot itself has commands. */
export function botCommandsOf(info: ChannelInfo | undefined): BotCommand[] {
  const isBot = info?.channel.channelType === CHANNEL_TYPE_PERSON && info.orgData.robot === 1;
  return isBot ? parseBotCommands(info.orgData.bot_commands) : [];
}

/** A list or its JSON text. Bots write an entry as {command, description} or as {cmd, remark}. */
export function parseBotCommands(value: unknown): BotCommand[] {
  return recordsOf(typeof value === 'string' ? parseJson(value) : value).flatMap((entry) => {
    const name = (textOf(entry.command) || textOf(entry.cmd)).trim().replace(/^\//, '');
    return name ? [{ command: `/${name}`, description: textOf(entry.description) || textOf(entry.remark) }] : [];
  });
}

/** What follows the slash while the whole text is a command being typed. */
export function slashFilterOf(text: string): string | undefined {
  return /^\/([^ \n]*)$/.exec(stripInvisibleChars(text))?.[1];
}

export function filterBotCommands(commands: readonly BotCommand[], filter: string): BotCommand[] {
  const matches = (text: string) => text.toLowerCase().includes(filter.toLowerCase());
  return commands.filter(({ command, description }) => matches(command) || matches(description));
}

function parseJson(text: string): unknown {
  try {
    return parseForeignJson(text);
  } catch {
    return undefined;
  }
}

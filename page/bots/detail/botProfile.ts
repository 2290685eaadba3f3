import { type BotCommand, parseBotCommands } from '@/conversation/composer/suggestions/botCommands';
import { textOf } from '@/imClient/contents';

export interface BotProfile {
  /** As the bot has it, perhaps with "**" in it. */
  name: string;
  remark: string;
  username: string;
  description: string;
  creatorName: string;
  creatorUid: string;
  commands: BotCommand[];
  isFriend: boolean;
}

/** From a user record, or from what the channel information keeps of one. */
export function toBotProfile(uid: string, record: Record<string, unknown>): BotProfile {
  return {
    name: textOf(record.name) || uid,
    remark: textOf(record.remark),
    username: textOf(record.username) || uid,
    description: textOf(record.bot_description),
    creatorName: textOf(record.bot_creator_name),
    creatorUid: textOf(record.bot_creator_uid),
    commands: parseBotCommands(record.bot_commands),
    isFriend: record.follow === 1,
  };
}

/** Bots set their texts in Markdown's bold, which the profile doesn't draw. */
export function stripBotDetailDisplayName(text: string): string {
  return text.replaceAll('**', '');
}

import type { BotCommand } from '../domain/users';

export interface Question {
  /** Without the mention that called the bot. */
  text: string;
  inGroup: boolean;
}

/** A bot's voice in the room where it was asked. Each step throws once the answer is called off. */
export interface Voice {
  showTyping(): void;
  pause(ms: number): Promise<void>;
  say(text: string): void;
  /** One message that grows until it holds the text. */
  stream(text: string): Promise<void>;
}

export interface Bot {
  commands: BotCommand[];
  answer(question: Question, voice: Voice): Promise<void>;
}

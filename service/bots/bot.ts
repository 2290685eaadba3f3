import type { CardKind } from '../domain/botSettings';
import type { BotCommand } from '../domain/users';
import type { Payload } from '../store/MessageLog';

export interface Question {
  /** Without the mention that called the bot. */
  text: string;
  inGroup: boolean;
  /** Its creator asks, in their own chat. */
  fromOwner?: boolean;
}

/** A bot's voice in the room where it was asked. Each step throws once the answer is called off. */
export interface Voice {
  showTyping(): void;
  pause(ms: number): Promise<void>;
  say(text: string): void;
  /** One message that grows until it holds the text. */
  stream(text: string): Promise<void>;
  /** Goes out as its plain text while that kind is switched off. The answered function edits it. */
  sendCard(kind: CardKind, card: Payload): (edited: Payload) => void;
}

export interface CardSubmission {
  /** Of the action in the stored card: a caller has no say in it. */
  data: unknown;
  inputs: Record<string, string>;
}

export interface Bot {
  commands: BotCommand[];
  answer(question: Question, voice: Voice): Promise<void>;
  /** What one of its cards becomes when somebody has submitted it. */
  answerCard?(submission: CardSubmission): Payload;
}

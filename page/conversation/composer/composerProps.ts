import type { ReactNode } from 'react';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ChatComposerContext, ChatComposerHost } from '../contracts';
import type { ChatComposerExtensions } from './extensions';

/** A composer belongs to one conversation for its life: the first three are read once. */
export interface ChatComposerProps {
  conversation: ConversationVM;
  /** From `composeRecoveryKey`. */
  channelKey: string;
  extensions?: ChatComposerExtensions;
  host: ChatComposerHost;
  /** Inside the card, above everything else: the reply bar. */
  topView?: ReactNode;
  toolbar?: ReactNode;
  /** On by default. */
  autoFocus?: boolean;
  /** The moment to restore the draft: recovered content is put back right afterwards, ahead of it. */
  onContext?(composer: ChatComposerContext): void;
  onExpandChange?(isExpanded: boolean): void;
  onAltEnter?(): void;
}

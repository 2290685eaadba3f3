/*
 * Draws the line above a message: the sender's name, then badges and the foreign space, then
 * whatever the caller adds at the end.
 */
import type { ReactNode } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { RealnameVerifiedBadge } from '@/framework/controls/RealnameVerifiedBadge';
import type { Sender } from '../sender';
import { WebhookBadge } from '../webhook/WebhookBadge';
import { NameButton } from './NameButton';

interface HeadLineProps {
  sender: Sender;
  onNameClick?: () => void;
  /** At the line's end. */
  children?: ReactNode;
}

/**
 * The name leads to the sender only if the caller gave a handler and the name has arrived; an
 * empty name would make a button without a label. An empty space name draws nothing, and a sender
 * of kind person gets neither the bot's nor the webhook's badge.
 */
export function HeadLine({ sender, onNameClick, children }: HeadLineProps) {
  const { kind, name, isRealnameVerified, sourceSpaceName } = sender;
  return (
    <header className="vz-msg-row__head">
      {onNameClick && name ? (
        <NameButton className="vz-msg-row__sender" title={name} onClick={onNameClick}>
          {name}
        </NameButton>
      ) : (
        <span className="vz-msg-row__sender" title={name}>
          {name}
        </span>
      )}
      {isRealnameVerified && <RealnameVerifiedBadge variant="icon" />}
      {sourceSpaceName && (
        <span className="vz-msg-row__space" title={`@${sourceSpaceName}`}>{`@${sourceSpaceName}`}</span>
      )}
      {kind === 'bot' && <AiBadge size="small" />}
      {kind === 'webhook' && <WebhookBadge />}
      {children}
    </header>
  );
}

import { type MouseEvent, useId } from 'react';
import { linkedText } from '@/framework/markdown/linkedText';
import { t } from '@/framework/text/i18n';
import { personName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { ChannelRef } from '@/imClient/channelIds';
import type { Reply } from '@/imClient/contents';
import { contentDigest } from '../digest/messageDigest';
import { resolveReplySourceSpaceName } from '../sender';
import { personSending } from '../webhook/webhookSender';
import './text.css';

interface ReplyBlockProps {
  reply: Reply;
  /** Where it was said. */
  chat: ChannelRef;
  /** Leads to the message. Without it the quotation only says something: the message lies in another chat. */
  onClick?: () => void;
}

/** The one line of the message that is answered, or that it was recalled. A click goes there, unless it is on a link. */
export function ReplyBlock({ reply, chat, onClick }: ReplyBlockProps) {
  const id = useId();
  useChannelInfo(personSending(reply.fromUID), { chat });
  const space = resolveReplySourceSpaceName(reply);

  function click({ target }: MouseEvent) {
    if (!(target instanceof Element && target.closest('a'))) onClick?.();
  }

  return (
    // biome-ignore lint/a11y: the button inside is the keyboard's way; a button around it all couldn't hold the links
    <div className="vz-reply-block" data-leaves-focus onClick={click}>
      <button
        id={`${id}name`}
        type="button"
        className="vz-reply-block__name"
        aria-labelledby={`${id}name ${id}digest`}
        disabled={!onClick}
      >
        {personName(reply.fromUID, reply.fromName, chat)}
      </button>
      {space && <span className="vz-reply-block__space" title={`@${space}`}>{`@${space}`}</span>}
      <span id={`${id}digest`} className="vz-reply-block__digest">
        {reply.content ? linkedText(contentDigest(reply.content)) : t('base.message.digest.recalled')}
      </span>
    </div>
  );
}

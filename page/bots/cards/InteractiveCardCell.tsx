import { classNames } from '@/framework/controls/classNames';
import { linkedText } from '@/framework/markdown/linkedText';
import { useI18n } from '@/framework/text/I18nProvider';
import { isAgentProgressCard, resolveEffectiveCardContent } from '@/im/conversation/changes/progressCard';
import { classifyCardSender } from '@/messages/cards/cardSender';
import type { InteractiveCardContent } from '@/messages/cards/interactiveCardContent';
import type { CellProps } from '@/messages/contracts';
import { useSender } from '@/messages/sender';
import { TextRow } from '@/messages/text/textCells';
import { CardMount } from './CardMount';
import { cardBodyOf } from './decideCardBody';
import './InteractiveCardCell.css';

/** A card from a bot or a webhook. From anybody else, and while the sender is unknown, it shows its plain text. */
export function InteractiveCardCell({ message, context }: CellProps) {
  const { t } = useI18n();
  const sender = classifyCardSender(message.fromUID);
  // Whether it is a bot may be known only once the members have come.
  useSender(message);

  const content = resolveEffectiveCardContent(message) as InteractiveCardContent;
  const body = cardBodyOf(content, sender);
  const isProgress = body.kind === 'card' && isAgentProgressCard(body.card);
  const plain = <p className="vz-interactive-card__plain">{linkedText(content.conversationDigest)}</p>;

  return (
    <TextRow message={message} context={context}>
      <div
        className={classNames('vz-interactive-card', isProgress && 'vz-interactive-card--agent-progress')}
        data-takes-focus
      >
        {body.kind === 'card' ? <CardMount message={message} context={context} body={body} plain={plain} /> : plain}
        {body.kind === 'hint' && (
          <p className="vz-interactive-card__hint">{t('base.message.interactiveCard.needUpdate')}</p>
        )}
      </div>
    </TextRow>
  );
}

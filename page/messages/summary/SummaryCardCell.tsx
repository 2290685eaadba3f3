/*
 * Draws the card of a finished summary. The content supplies the raw fields, while summarySource
 * and summaryFacts turn them into wording and leave out what the card doesn't tell, so whole parts
 * of the card can be absent. Both buttons go through one function, which decides by the share id
 * whether a shared copy or the task itself opens.
 */
import { Sparkles } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { CutText } from '@/framework/controls/CutText';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { cutText } from '@/framework/format/cutText';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardFoot, CardHead, MessageCard } from '../cards/MessageCard';
import { MessageTrail } from '../cards/MessageTrail';
import type { CellProps } from '../contracts';
import { MessageBase } from '../frame/MessageBase';
import type { SummaryCardContent } from './summaryCardContent';
import { summaryFacts, summarySource } from './summaryFacts';
import './SummaryCardCell.css';

/** Four lines of it show. */
const LONGEST_PREVIEW = 1000;

export function SummaryCardCell({ message, context }: CellProps) {
  // Besides giving `t`, the hook ties the card to the language, which the two helpers below need:
  // they translate with the module's own `t`.
  const { t } = useI18n();
  const card = message.content as SummaryCardContent;
  const title = card.title || t('base.summaryCard.title');
  const source = summarySource(card);
  // Each missing fact is left out of the list, so an empty one hides its line, and without a
  // source too the whole block goes.
  const facts = summaryFacts(card);

  /** The hooks are the summary module's; without it nothing opens. */
  function open(sharedCopyBy: 'openSummarySharePreview' | 'openSummaryShareDetail') {
    // A shared copy leaves here, before the click is tracked. Without a share id the argument
    // plays no part, and both buttons open the same task.
    if (card.shareId) return ZERuv[sharedCopyBy]?.(card.shareId, card.spaceId, context.channel());
    // The number wins if there is one; the id stands in when it is empty.
    const task = card.taskNo || card.taskId;
    Zoz.shared.track('smart_summary_notification_clicked', { summary_id: task });
    ZERuv.openSummaryDetail?.(task, card.spaceId);
  }

  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <MessageCard wide aria-label={title}>
        <CardHead title={<CutText>{title}</CutText>} note={t('base.summaryCard.generated')}>
          <Tag>
            <Sparkles size={12} aria-hidden />
            {t('base.summaryCard.aiLabel')}
          </Tag>
        </CardHead>
        {(source || facts.length > 0) && (
          <div className="vz-summary-card__meta">
            {source && (
              <p>
                {t('base.summaryCard.sourcePrefix')}「<strong>{source}</strong>」{t('base.summaryCard.sourceSuffix')}
              </p>
            )}
            {facts.length > 0 && <p>{facts.join(' · ')}</p>}
          </div>
        )}
        {card.preview && (
          <div className="vz-summary-card__preview">
            <p>{cutText(card.preview, LONGEST_PREVIEW)}</p>
            <button type="button" className="vz-link" onClick={() => open('openSummarySharePreview')}>
              <Sparkles size={14} aria-hidden />
              {t('base.summaryCard.viewAll')}
            </button>
          </div>
        )}
        <CardFoot>
          <VZButton size="sm" onClick={() => open('openSummaryShareDetail')}>
            {t(card.shareId ? 'base.summaryCard.viewDetails' : 'base.summaryCard.viewFull')}
          </VZButton>
          <span className="vz-summary-card__kind">
            {t('base.summaryCard.title')}
            <MessageTrail message={message} />
          </span>
        </CardFoot>
      </MessageCard>
    </MessageBase>
  );
}

/*
 * Draws a merged forward as a card with a title, preview lines and a foot. The title is also the
 * card's accessible name.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { CardFoot, CardHead, CardOpener, MessageCard } from '../cards/MessageCard';
import { historyTitle, previewLines } from './historyTexts';
import type { MergeforwardContent } from './mergeforwardContent';
import './forward.css';

interface MergeforwardCardProps {
  content: MergeforwardContent;
  /** It stands in another history. */
  nested?: boolean;
  /**
   * When absent, the title is plain text and the card can't be opened.
   */
  onClick?: () => void;
}

export function MergeforwardCard({ content, nested = false, onClick }: MergeforwardCardProps) {
  const { t } = useI18n();
  const title = historyTitle(content);
  // A history may yield no lines; their block is then left out, not drawn empty.
  const lines = previewLines(content, nested);
  return (
    <MessageCard className="vz-history-card" aria-label={title}>
      <CardHead title={onClick ? <CardOpener onClick={onClick}>{title}</CardOpener> : title} />
      {lines.length > 0 && (
        <div className="vz-history-card__lines">
          {lines.map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change
            <p key={index}>{line}</p>
          ))}
        </div>
      )}
      <CardFoot>{t('base.message.mergeForward.chatRecord')}</CardFoot>
    </MessageCard>
  );
}

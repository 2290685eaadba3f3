import { Sparkles } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Channel } from '@/imClient/records';
import { ChatSummariesVM } from './ChatSummariesVM';

/** In the header of a chat: opens its summaries beside it, or a new one where there is none yet. */
export function ChatSummaryStarButton({ channel }: { channel: Channel }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ChatSummariesVM(channel));
  return (
    <IconButton
      icon={<Sparkles />}
      label={t('summary.chatSummary.starTooltip')}
      data-testid="summary-chat-panel-header-btn"
      onClick={() => void vm.toggle()}
    />
  );
}

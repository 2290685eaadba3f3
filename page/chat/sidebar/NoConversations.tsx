import { MessageCircle } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Channel } from '@/imClient/records';
import { type ChatMenuEntry, START_GROUP } from './AddMenu';

export function NoConversations() {
  const { t } = useI18n();
  const startGroup = ZERuv.shared.chatMenus<ChatMenuEntry>().find(({ key }) => key === START_GROUP)?.onClick;
  const findTitle = t('base.chatPage.findContact');

  function findSomeone() {
    const open = ([first]: Channel[]) => first && ZERuv.endpoints.showConversation(first);
    // Nothing is recent here.
    ZERuv.shared.baseContext?.showConversationSelect(open, findTitle, undefined, undefined, 'direct');
  }

  function createGroup() {
    Zoz.shared.track('channel_create_started');
    startGroup?.();
  }

  return (
    <EmptyState
      icon={<MessageCircle />}
      title={t('base.chatPage.emptyTitle')}
      description={t('base.chatPage.emptyDescription')}
      action={
        <div className="vz-chat-sidebar__offers">
          <VZButton variant="primary" onClick={findSomeone}>
            {findTitle}
          </VZButton>
          {startGroup && <VZButton onClick={createGroup}>{t('base.chatPage.startGroup')}</VZButton>}
        </div>
      }
    />
  );
}

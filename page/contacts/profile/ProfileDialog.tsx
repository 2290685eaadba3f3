import { ZERuv } from '@/framework/app/ZERuv';
import { VZModal } from '@/framework/controls/VZModal';
import type { UserInfoTarget } from '@/framework/registry/endpointCommon';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Channel } from '@/imClient/records';

interface ProfileDialogProps {
  target: UserInfoTarget;
  isBot: boolean;
  onClose(): void;
  /** The user has left a bot's details for the chat with it. */
  onBotChat?(channel: Channel): void;
}

/** Other features supply the content. Without a view for bots a bot has a profile like anybody. */
export function ProfileDialog({ target, isBot, onClose, onBotChat }: ProfileDialogProps) {
  const { t } = useI18n();
  const { endpoints } = ZERuv;
  function onChat(channel: Channel) {
    onBotChat?.(channel);
    onClose();
    endpoints.showConversation(channel);
  }

  const botDetail = isBot && endpoints.botDetail({ uid: target.uid, onClose, onChat });
  if (botDetail) return botDetail;
  const panel = endpoints.userInfoPanel(target, onClose);
  return (
    <VZModal
      visible={Boolean(panel)}
      ariaLabel={t('base.vzBase.profile')}
      bodyStyle={{ padding: 0 }}
      options={{ mask: false, closable: false }}
      onCancel={onClose}
    >
      {panel}
    </VZModal>
  );
}

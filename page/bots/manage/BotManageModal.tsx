/*
 * Shows the dialog a bot's creator manages the bot from: a menu whose entries push their page onto
 * the route they are given. Both view models are made here and handed to the pages, which own no
 * model and so find the earlier state again when they are reopened. Groups are asked for when the
 * dialog becomes visible, card settings when their entry is pressed. Closing goes through the
 * caller's onClose, both from the modal and from the page inside it.
 */
import { AtSign, Check, ChevronRight, Info, PanelTop } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { Tag } from '@/framework/controls/Tag';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { RoutePage } from '@/framework/viewQueue/RoutePage';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import { BotCardSettingsVM } from './BotCardSettingsVM';
import { CardSettingsPage } from './CardSettingsPage';
import { MentionFreePage } from './MentionFreePage';
import { MentionFreeVM } from './MentionFreeVM';
import './BotManageModal.css';

interface BotManageModalProps {
  /** Another bot needs another dialog. */
  robotId: string;
  visible: boolean;
  onClose(): void;
}

/** For a bot's creator. The models outlive a closing, so that a write on its way still shows its outcome. */
export function BotManageModal({ robotId, visible, onClose }: BotManageModalProps) {
  const { t } = useI18n();
  const mentionFree = useViewModel(() => new MentionFreeVM(robotId));
  const cardSettings = useViewModel(() => new BotCardSettingsVM(robotId));
  const title = t('base.botManage.title');

  // Already now, so that the page usually opens on its list.
  useEffect(() => {
    // This also empties the search box and cancels a waiting search, so a reopened dialog starts
    // from the unfiltered list.
    if (visible) mentionFree.loadGroups();
  }, [visible, mentionFree]);

  function openMentionFree(route: RouteContext) {
    Zoz.shared.track('bot_no_mention_reply_opened', { ai_id: robotId });
    route.push(<MentionFreePage vm={mentionFree} />, { title: t('base.botManage.mentionFree.title') });
  }

  function openCardSettings(route: RouteContext) {
    Zoz.shared.track('bot_card_settings_opened', { ai_id: robotId });
    // CardSettingsPage doesn't load on mounting, so without this call it would have no request to
    // wait for. Opening the entry again asks again.
    cardSettings.reload();
    route.push(<CardSettingsPage vm={cardSettings} />, { title: t('base.botManage.cardSettings.title') });
  }

  const menu = (route: RouteContext) => (
    <div className="vz-bot-manage__page">
      <MenuEntry name="mentionFree" icon={<AtSign />} onOpen={() => openMentionFree(route)} />
      <MenuEntry name="cardSettings" icon={<PanelTop />} onOpen={() => openCardSettings(route)} />
      <MenuEntry name="autoApprove" icon={<Check />} />
      <MenuEntry name="profileCommands" icon={<Info />} />
    </div>
  );

  return (
    <VZModal
      visible={visible}
      className="vz-bot-manage"
      ariaLabel={title}
      options={{ closable: false }}
      onCancel={onClose}
    >
      <RoutePage title={title} onClose={onClose} render={menu} />
    </VZModal>
  );
}

interface MenuEntryProps {
  /**
   * The name is also part of two translation keys: mentionFree needs a text under menu.mentionFree
   * and another under menu.mentionFreeHint.
   */
  name: 'mentionFree' | 'cardSettings' | 'autoApprove' | 'profileCommands';
  icon: ReactNode;
  /** Without it the entry is one that is still to come. */
  onOpen?(): void;
}

function MenuEntry({ name, icon, onOpen }: MenuEntryProps) {
  const { t } = useI18n();
  const content = (
    <>
      <span className="vz-bot-manage__icon">{icon}</span>
      <span className="vz-bot-manage__lines">
        {t(`base.botManage.menu.${name}`)}{' '}
        <span className="vz-bot-manage__hint">{t(`base.botManage.menu.${name}Hint`)}</span>
      </span>
    </>
  );
  // An entry without a handler is a plain div rather than a disabled button, so it takes neither
  // clicks nor keyboard focus.
  return onOpen ? (
    <button type="button" className="vz-bot-manage__row" onClick={onOpen}>
      {content}
      <ChevronRight size={16} />
    </button>
  ) : (
    <div className="vz-bot-manage__row vz-bot-manage__row--muted">
      {content}
      <Tag>{t('base.botManage.comingSoon')}</Tag>
    </div>
  );
}

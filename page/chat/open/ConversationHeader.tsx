// The pieces of the open conversation's header.
import { Bot, ChevronRight, Ellipsis, MessageSquareText, Users } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { parentGroupOf } from '@/im/model/quietChannels';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';
import { WorkspaceGroupTitle } from '../workspaceGroup/WorkspaceGroupTitle';
import type { PanelsVM } from './PanelsVM';
import { SETTING_ENTRY, THREAD_ENTRY } from './panelFocus';
import { SETTING_PANEL_ID } from './SettingsDrawer';
import './ConversationHeader.css';

const AVATAR_SIZE = 28;

/**
 * A thread gets an icon in place of an avatar. Other channels get their avatar, with a small mark
 * for groups and bots.
 */
export function HeaderAvatar({ channel, info }: { channel: Channel; info?: ChannelInfo }) {
  if (channel.channelType === CHANNEL_TYPE_THREAD)
    return <MessageSquareText className="vz-chat-head__icon" size={16} />;
  // For a channel that isn't a group this is Bot, or false when robot isn't 1 or the info hasn't
  // come, and then no mark is drawn. The capital letter is needed for JSX to take the variable as
  // a component.
  const Mark = channel.channelType === CHANNEL_TYPE_GROUP ? Users : info?.orgData.robot === 1 && Bot;
  return (
    <span className="vz-chat-head__avatar">
      <VZAvatar channel={channel} size={AVATAR_SIZE} />
      {Mark && <Mark className="vz-chat-head__mark" />}
    </span>
  );
}

/**
 * For a thread the name of its group stands in front as a link. While loading, the name is drawn
 * all the same and only gets another class.
 */
export function HeaderTitle({ channel, name, loading }: { channel: Channel; name: string; loading: boolean }) {
  const parent = parentGroupOf(channel);
  return (
    <div className="vz-chat-head__title">
      {parent && <ParentGroup group={parent} />}
      <WorkspaceGroupTitle channelId={channel.channelID} channelType={channel.channelType}>
        <h2 className={classNames('vz-chat-head__name', loading && 'vz-chat-head__name--awaited')}>
          <CutText>{name}</CutText>
        </h2>
      </WorkspaceGroupTitle>
    </div>
  );
}

/**
 * A component of its own, so that the hook for the group's info runs only where there is a group;
 * HeaderTitle could not call it conditionally.
 */
function ParentGroup({ group }: { group: ChannelRef }) {
  const { info } = useChannelInfo(group);
  // The group is only a reference, so a full Channel is made from its id and type for the
  // endpoint.
  const open = () => ZERuv.endpoints.showConversation(new Channel(group.channelID, group.channelType));
  // Until the info brings a title, or when the title is empty, the button shows the channel id and
  // can already be clicked.
  return (
    <>
      <button type="button" className="vz-chat-head__parent" onClick={open}>
        <CutText>{info?.title || group.channelID}</CutText>
      </button>
      <ChevronRight className="vz-chat-head__icon" size={14} />
    </>
  );
}

/**
 * Items supplied through the endpoints come first, then the threads button and the settings
 * button, each only where its feature is there.
 */
export function HeaderActions({ panels }: { panels: PanelsVM }) {
  const { t } = useI18n();
  // Nothing here listens to panels, so the parent has to render this again when the state changes.
  // While a file preview is open, the threads button counts as expanded if the preview was opened
  // with the thread panel around it. The double negation below turns a missing value into false,
  // because React would leave out an undefined aria-expanded altogether.
  const { state } = panels;
  return (
    <div className="vz-chat-head__actions">
      {ZERuv.endpoints.channelHeaderRightItems(panels.channel)}
      {panels.hasThreads && (
        <IconButton
          icon={<MessageSquareText />}
          label={t('base.chatPage.threadPanel')}
          data-testid={THREAD_ENTRY}
          aria-expanded={!!(state.previewFile ? state.previewHadThreadShell : state.showThreadPanel)}
          onClick={() => panels.toggleThreads()}
        />
      )}
      {ZERuv.endpoints.isFilled('channelSettingPanel') && (
        <IconButton
          icon={<Ellipsis />}
          label={t('base.channelSetting.title')}
          data-testid={SETTING_ENTRY}
          aria-controls={SETTING_PANEL_ID}
          aria-expanded={!!state.showChannelSetting}
          onClick={() => panels.toggleSettings()}
        />
      )}
    </div>
  );
}

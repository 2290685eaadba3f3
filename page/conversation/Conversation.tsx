import { Upload } from 'lucide-react';
import { type KeyboardEvent, useContext, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { fetchCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { owningGroupOf } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { ImageGalleryProvider } from '@/messages/images/gallery';
import { collectGalleryImages } from '@/messages/images/galleryImages';
import { MenusOutlet } from './actions/Menus';
import { endSelection } from './actions/selection';
import { useFileDrop } from './attachments/useFileDrop';
import { ConversationFooter } from './ConversationFooter';
import type { ConversationHandle } from './ConversationHandle';
import { ConversationView } from './ConversationView';
import type { ConversationProps } from './conversationProps';
import { MessageList } from './list/MessageList';
import { PacedConversationVM } from './PacedConversationVM';
import './Conversation.css';

export type BindConversation = (view: ConversationHandle) => (() => void) | undefined;

/** One open channel: its messages above, the composer below. Hosts show it through `ConversationSurface`. */
export function Conversation({ bind, ...props }: ConversationProps & { bind?: BindConversation }) {
  const view = useConversationView(props, bind);
  const [isExpanded, setExpanded] = useState(false);
  const drop = useFileDrop((files) => view.addPendingAttachments(files));
  const { vm } = view;

  function endSelectionByKey({ key, currentTarget, target }: KeyboardEvent): void {
    // React also hands on the keys of the dialogs and viewers that a cell has opened.
    if (key === 'Escape' && vm.editOn && target instanceof Node && currentTarget.contains(target)) endSelection(vm);
  }

  return (
    <ImageGalleryProvider scopeKey={view.key} images={() => collectGalleryImages(vm.messages)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only hears the keys of the controls inside it */}
      <div className="vz-conversation-view" data-writing-place onKeyDown={endSelectionByKey} {...drop.handlers}>
        <div className="vz-conversation-view__messages" hidden={isExpanded && !vm.editOn}>
          <MessageList view={view} />
        </div>
        <ConversationFooter view={view} onExpandChange={setExpanded} />
        {drop.isOver && <DropMask channel={vm.channel} />}
      </div>
      <MenusOutlet menus={view.menus} />
    </ImageGalleryProvider>
  );
}

function useConversationView(props: ConversationProps, bind: BindConversation | undefined): ConversationView {
  const { channel, initLocateMessageSeq, isAuxiliary, initialCompose } = props;
  const vm = useViewModel(() => {
    const opened = new PacedConversationVM(channel, initLocateMessageSeq, { registerAsOpenConversation: !isAuxiliary });
    opened.askAhead();
    return opened;
  });
  const [view] = useState(() => new ConversationView(vm, props));
  // Cells read some of them while they are drawn, so an effect would be too late.
  view.props = props;
  // The group may be disbanded while it is open.
  useChannelInfo(owningGroupOf(vm.channel));

  const introduce = useEffectEvent(() => {
    const unbind = bind?.(view);
    props.onContext?.(view);
    return unbind;
  });
  // Layout effects, so that a closing view has stored its draft before its successor looks for one.
  const place = useContext(PlaceContext);
  useLayoutEffect(() => view.mount(place), [view, place]);
  useLayoutEffect(() => introduce(), []);

  useEffect(() => {
    // Neither changes what the user is waiting to see.
    const timer = setTimeout(() => {
      vm.markUnread();
      // The cached record may not know yet that the group was disbanded.
      const group = owningGroupOf(vm.channel);
      if (group) fetchCurrentImChannelInfo(new Channel(group.channelID, group.channelType)).catch(() => {});
    });
    return () => clearTimeout(timer);
  }, [vm]);

  const requestId = initialCompose?.requestId;
  useEffect(() => {
    if (requestId !== undefined) void view.consumeInitialCompose();
  }, [view, requestId]);

  const [editOn, checkedCount] = [vm.editOn, view.getCheckedMessageCount()];
  useEffect(() => {
    view.props.onSelectionStateChange?.({ editOn, checkedCount });
  }, [view, editOn, checkedCount]);

  return view;
}

function DropMask({ channel }: { channel: Channel }) {
  const { t } = useI18n();
  const name = getImChannelDisplayName(useChannelInfo(channel).info);
  return (
    <div className="vz-conversation-view__drop">
      <Upload size={24} aria-hidden />
      {t('base.conversation.upload.sendTo', { values: { name } })}
    </div>
  );
}

/*
 * Opens the emoji panel from a button in the composer and carries out what is chosen there. An
 * emoji is inserted into the input field, while a sticker is turned into message content and sent.
 * Both ways first close the flyout and give the focus back to the field. The open state, the
 * panel's place and the sticker list's view model live here, outside the flyout's content.
 */
import { Smile } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { IconClick } from '@/framework/controls/IconClick';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Sticker } from '@/im/sources/commonDataSource';
import { stripSpacePrefix } from '@/imClient/channelIds';
import type { MessageConversationContext } from '../contracts';
import { StickerListVM } from '../stickers/StickerListVM';
import { LottieSticker } from '../stickers/stickerContent';
import { EmojiPanel, newPanelPlace } from './EmojiPanel';

/** The composer's button for emoji, which go into the field, and stickers, which are sent at once. */
export function EmojiToolbar({ conversationContext: context }: { conversationContext: MessageConversationContext }) {
  const { t } = useI18n();
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  // The panel changes this object in place, so it has to be the same one for as long as the
  // toolbar is mounted.
  const [place] = useState(newPanelPlace);
  const vm = useViewModel(() => new StickerListVM());

  // The one way to open; an open change from the flyout itself leads to returnToField, which
  // closes.
  function show() {
    Zoz.shared.track('input_emoji_picker_opened', { channel_id: stripSpacePrefix(context.channel().channelID) });
    setOpen(true);
  }

  /** The closing panel hands the focus to its button, so it has to be gone before the field takes it. */
  function returnToField() {
    // Without flushSync the state change would wait until after this handler, and the panel would
    // still be there when focus is called.
    flushSync(() => setOpen(false));
    context.messageInputContext()?.focus();
  }

  function insert(key: string) {
    returnToField();
    context.messageInputContext()?.insertText(key);
  }

  // Takes path out of the sticker and passes it on as url, the name under which decodeJSON is
  // given the address.
  function send({ path, ...sticker }: Sticker) {
    returnToField();
    const content = new LottieSticker();
    content.decodeJSON({ ...sticker, url: path });
    context.sendMessage(content).catch(beginDeed('base.conversation.message.sendFailed'));
  }

  const title = t('base.emoji.title');
  return (
    <>
      <IconClick
        ref={button}
        icon={<Smile />}
        title={title}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={show}
      />
      <NavFlyout
        open={open}
        onOpenChange={returnToField}
        triggerRef={button}
        placement="top-start"
        role="dialog"
        ariaLabel={title}
        className="vz-emoji-flyout"
      >
        <EmojiPanel place={place} onEmoji={insert} stickers={{ vm, onSticker: send }} />
      </NavFlyout>
    </>
  );
}

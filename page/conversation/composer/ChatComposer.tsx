/*
 * Draws the message field with its waiting files, the sends still under way, a bar of buttons and
 * the suggestion lists. What changes while somebody writes is kept in a ComposerVM, and this
 * component reads from it on drawing and hands presses back to it. The text itself is not drawn by
 * React: the view model's editor is mounted into an otherwise empty element and works there until
 * the returned cleanup runs. The open suggestion list is shared with the field through ARIA
 * attributes, since the focus stays in the field.
 */
import { Maximize2, Minimize2, SquareSlash } from 'lucide-react';
import { Fragment, type MouseEvent, useLayoutEffect, useRef } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { classNames } from '@/framework/controls/classNames';
import { IconClick } from '@/framework/controls/IconClick';
import { COMPOSER } from '@/framework/focus/writing';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { VoiceInputIndicator } from '@/voice/controls/VoiceInputIndicator';
import { collectChatContext } from '../actions/chatContext';
import { ComposerVM } from './ComposerVM';
import type { ChatComposerProps } from './composerProps';
import { TopAttachments } from './parts/TopAttachments';
import { botCommandsOf } from './suggestions/botCommands';
import { EmojiBar } from './suggestions/EmojiBar';
import { MentionList } from './suggestions/MentionList';
import { SlashCommandMenu } from './suggestions/SlashCommandMenu';
import './ChatComposer.css';

/** Where a message is written. Enter sends, Shift+Enter breaks the line. */
export function ChatComposer(props: ChatComposerProps) {
  const { conversation, topView, toolbar } = props;
  const { t } = useI18n();
  // The view model reads its props through this function, so its callbacks meet the props of the
  // latest drawing, not those it was built with.
  const latestProps = useLatest(props);
  const vm = useViewModel(() => new ComposerVM(latestProps));
  const card = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLDivElement>(null);
  // The unmount that `mount` answers becomes the effect's cleanup, which also stores the unsent
  // document for the channel. With `vm` as the only dependency, a mere redraw does not take the
  // editor down and up again.
  useLayoutEffect(() => (field.current ? vm.mount(field.current) : undefined), [vm]);

  const { info } = useChannelInfo(conversation.channel);
  const name = getImChannelDisplayName(info);
  // An empty name selects the `direct` key, any other `directWithName`. The label also names the
  // field for screen readers, so it is needed even while no placeholder shows.
  const label = t(`base.messageInput.placeholder.${name ? 'directWithName' : 'direct'}`, { values: { name } });
  // One file above an empty text already hides the placeholder and brings up the send hint,
  // because `submit` accepts files without text.
  const showsPlaceholder = vm.isEmpty && vm.attachments.top.length === 0;

  // Sends a press on the bar into the field in two cases: it hit the bar's own background, or
  // another message field has the focus and the press fell on something inside the bar.
  function focusOnPress(event: MouseEvent<HTMLElement>): void {
    const { target, currentTarget } = event;
    const isBlank = target === currentTarget;
    // Its buttons leave the cursor where it is. In another message, that would get what is typed next.
    const isElsewhere = document.activeElement?.matches(COMPOSER) && document.activeElement !== field.current;
    // React also tells of what is pressed in the bar's menus, which stand elsewhere in the document.
    if (!isBlank && !(isElsewhere && target instanceof Node && currentTarget.contains(target))) return;
    // The browser moves the focus after mousedown, which would undo the next line. The click still
    // follows, so a pressed button does its work.
    event.preventDefault();
    vm.focus();
  }

  // Each pending attempt is drawn by the first renderer that accepts it, and by nothing if none
  // does.
  return (
    <div ref={card} className={classNames('vz-composer', vm.isExpanded && 'vz-composer--expanded')}>
      {topView}
      <div className="vz-composer__sending" aria-live="polite">
        {vm.sending.map((attempt) => (
          <Fragment key={attempt.attemptId}>
            {vm.extensions.pendingRenderers.find((renderer) => renderer.canRender(attempt))?.render(attempt)}
          </Fragment>
        ))}
      </div>
      <TopAttachments items={vm.attachments.top} onRemove={(id) => vm.removeAttachment(id)} />

      <div className="vz-composer__text" data-placeholder={showsPlaceholder ? label : undefined}>
        {/* biome-ignore lint/a11y: the editor makes it a field */}
        <div
          ref={field}
          role="textbox"
          dir="auto"
          aria-multiline
          aria-label={label}
          aria-autocomplete="list"
          aria-controls={vm.openList?.id}
          aria-activedescendant={vm.openList?.activeOptionId}
        />
      </div>

      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press counts as one into the field */}
      <div className="vz-composer__bar" onMouseDown={focusOnPress}>
        {toolbar}
        {botCommandsOf(info).length > 0 && (
          <IconClick
            icon={<SquareSlash />}
            title={t('base.messageInput.slashCommand')}
            aria-haspopup="listbox"
            aria-expanded={vm.openList === vm.slashMenu}
            onClick={() => vm.slashMenu.toggle()}
          />
        )}
        <span className="vz-composer__hint">{!showsPlaceholder && t('base.messageInput.sendHint')}</span>
        <VoiceInputIndicator
          field={vm.dictationField}
          cardRef={card}
          getChatContext={() => collectChatContext(conversation)}
          onRecordingStarted={() => Zoz.shared.track('input_voice_recording_started')}
        />
        <IconClick
          icon={vm.isExpanded ? <Minimize2 /> : <Maximize2 />}
          title={t(vm.isExpanded ? 'base.messageInput.collapse' : 'base.messageInput.expand')}
          onClick={() => vm.toggleExpanded()}
        />
      </div>

      <MentionList list={vm.mentionList} />
      <EmojiBar list={vm.emojiList} />
      <SlashCommandMenu menu={vm.slashMenu} />
    </div>
  );
}

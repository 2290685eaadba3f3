/*
 * Lets the user pick what a new summary reads, chats or documents, and optionally who takes part.
 * All state lives in the SourceChoice passed in: buttons open one of its dialogs, the dialogs
 * confirm into its choose methods, and the chips call its remove methods. Nothing here subscribes
 * to that object, so the parent has to render again when it notifies. The layout relies on chats
 * and documents replacing each other.
 */
import { FileText, MessagesSquare, Plus, Users } from 'lucide-react';
import { useMemo } from 'react';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { remarkOr } from '@/im/channels/channelName';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { ChatSelectorModal } from '../selectors/ChatSelectorModal';
import { DocumentSelectorModal } from '../selectors/documents/DocumentSelectorModal';
import { knownChatName } from '../selectors/knownNames';
import { channelOfChat } from '../service/sources';
import { ChipLine } from './ChipLine';
import type { SourceChoice } from './SourceChoice';

const FACE = 16;

interface SourceBlockProps {
  choice: SourceChoice;
  /** Whether documents can be chosen in place of chats. */
  withDocuments?: boolean;
  /** Whether other people can take part. */
  withMembers?: boolean;
}

export function SourceBlock({ choice, withDocuments = false, withMembers = false }: SourceBlockProps) {
  const { t } = useI18n();
  const { chats, documents, members, dialog, canUseDocuments, close } = choice;
  // Chosen documents take over the block: the hint changes, and the chat button and the whole
  // members line go away.
  const hasDocuments = documents.length > 0;
  const hint = t(hasDocuments ? 'summary.create.documentOnlyHint' : 'summary.create.archivedNotice');

  // With nothing chosen, the chat button shows, and the document button too if withDocuments is
  // set and documents are switched on. With one chat, only the chat button remains, now with a
  // plus. With one document, only the document button remains, and that goes as well while
  // documents are switched off; the chips stay, so the document can still be removed.
  return (
    <div className="vz-source-block">
      <h3>
        {t('summary.create.selectSource')} <span aria-hidden>*</span>
        <small>{`（${hint}）`}</small>
      </h3>
      <div className="vz-source-block__line">
        <SourceChips choice={choice} />
        {!hasDocuments && (
          <VZButton
            size="sm"
            icon={chats.length > 0 ? <Plus /> : <MessagesSquare />}
            onClick={() => choice.open('chats')}
          >
            {t('summary.create.selectChat')}
          </VZButton>
        )}
        {canUseDocuments && (hasDocuments || (withDocuments && chats.length === 0)) && (
          <VZButton size="sm" icon={hasDocuments ? <Plus /> : <FileText />} onClick={() => choice.open('documents')}>
            {t('summary.create.selectDocument')}
          </VZButton>
        )}
      </div>
      {withMembers && !hasDocuments && (
        <div className="vz-source-block__line">
          <MemberChips choice={choice} />
          <VZButton size="sm" icon={<Users />} onClick={() => choice.open('members')}>
            {t('summary.create.selectMembers')}
          </VZButton>
        </div>
      )}

      <ChatSelectorModal
        visible={dialog === 'chats'}
        selected={chats}
        onConfirm={choice.chooseChats}
        onCancel={close}
      />
      <DocumentSelectorModal
        visible={dialog === 'documents'}
        selected={documents}
        onConfirm={choice.chooseDocuments}
        onCancel={close}
      />
      <ChatSelectorModal
        mode="members"
        visible={dialog === 'members'}
        channel={chats[0] && channelOfChat(chats[0])}
        selectedMembers={members}
        onConfirmMembers={choice.chooseMembers}
        onCancel={close}
      />
    </div>
  );
}

/**
 * Chats and documents share one line of chips, but a single remove method serves them all. That
 * works because choosing one kind empties the other, so the ids on the line belong to one kind.
 */
function SourceChips({ choice }: { choice: SourceChoice }) {
  const { chats, documents, removeChat, removeDocument } = choice;
  // ChipLine measures again for each new array. SourceChoice replaces its lists instead of
  // changing them in place, so comparing the references is enough to notice a change.
  const chips = useMemo(
    () => [
      ...chats.map((chat) => ({
        id: chat.chat_id,
        name: knownChatName(chat),
        icon: <VZAvatar channel={channelOfChat(chat)} size={FACE} />,
      })),
      ...documents.map(({ docId, title }) => ({ id: docId, name: title || docId, icon: <FileText aria-hidden /> })),
    ],
    [chats, documents],
  );
  return chips.length > 0 && <ChipLine chips={chips} onRemove={documents.length > 0 ? removeDocument : removeChat} />;
}

/**
 * The same for the people, whose ids are user ids; here too the array is kept until the members
 * change.
 */
function MemberChips({ choice: { members, removeMember } }: { choice: SourceChoice }) {
  const chips = useMemo(
    () =>
      members.map(({ uid, name }) => ({
        id: uid,
        name: remarkOr(uid, name),
        icon: <VZAvatar channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} size={FACE} />,
      })),
    [members],
  );
  return chips.length > 0 && <ChipLine chips={chips} onRemove={removeMember} />;
}

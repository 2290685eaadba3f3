/*
 * Draws the dialog shared by the choice of chats and of people: search, tabs and list on one side,
 * the chosen items on the other. All state lives in the view model, whose `search`, `selectTab`
 * and `toggle` are called from here and whose fields are read at the next drawing. The parent
 * decides what retrying, confirming and cancelling do. Which message appears depends on the load
 * status together with whether there are rows, so that a failed reload does not take away a list
 * that is already there.
 */
import { SearchX, Users, X } from 'lucide-react';
import { type ReactNode, useId, useLayoutEffect, useRef } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import type { LongListHandle } from '@/framework/controls/LongList';
import { Notice } from '@/framework/controls/Notice';
import { Search } from '@/framework/controls/Search';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tabs } from '@/framework/controls/Tabs';
import { Tag } from '@/framework/controls/Tag';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedForm } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import type { ChatCandidate } from '../../service/records';
import { channelOfChat } from '../../service/sources';
import { ChoiceList } from '../ChoiceList';
import type { ChoiceVM } from './ChoiceVM';
import './ChoiceDialog.css';

const ROW_HEIGHT = 40;
/**
 * Shared by the avatars and the skeleton, so that the placeholder rows match the size of the real
 * ones.
 */
const FACE = 24;

interface ChoiceDialogProps<Tab extends string> {
  vm: ChoiceVM<Tab>;
  title: string;
  /** Says that the list could not be loaded. */
  failure: string;
  /**
   * Needs a text for each tab of the view model's type, so a new tab without one does not compile.
   */
  tabTexts: Readonly<Record<Tab, TextKey>>;
  /** Beside the tab, what makes another list. */
  listKey?: string;
  /**
   * The choice of people turns it off until they are loaded. By default confirming is possible at
   * any time, also while loading, after a failure or with nothing chosen.
   */
  canConfirm?: boolean;
  onRetry(): void;
  onConfirm(): void;
  onCancel(): void;
  /** Stands above the list. */
  children?: ReactNode;
}

/** On the left what can be chosen, on the right what is. */
export function ChoiceDialog<Tab extends string>({
  vm,
  title,
  failure,
  tabTexts,
  listKey = '',
  canConfirm = true,
  onRetry,
  onConfirm,
  onCancel,
  children,
}: ChoiceDialogProps<Tab>) {
  const { t } = useI18n();
  // Used when the modal itself is closed, and told whether the user changed the choice. The cancel
  // button in the footer calls `onCancel` directly.
  const close = useUnfinishedForm(vm.isChanged, onCancel);
  const search = useRef<HTMLInputElement>(null);
  // Stands in one of two places after a failure: in a notice above the rows that are still there,
  // or in the empty state when there are none.
  const retry = <VZButton onClick={onRetry}>{t('summary.common.retry')}</VZButton>;
  // Rows from before stay visible while loading, without a skeleton. The skeleton and both empty
  // states are for a list without rows.
  const hasNothing = vm.rows.length === 0;

  return (
    <VZModal
      visible
      size="lg"
      className="vz-summary-choice"
      title={title}
      onCancel={close}
      footer={
        <>
          <VZButton onClick={onCancel}>{t('summary.common.cancel')}</VZButton>
          <VZButton variant="primary" disabled={!canConfirm} onClick={onConfirm}>
            {t('summary.common.confirm')}
          </VZButton>
        </>
      }
    >
      <div className="vz-summary-choice__offer">
        <Search
          ref={search}
          autoFocus
          placeholder={t('summary.chatSelector.searchPlaceholder')}
          value={vm.keyword}
          onChange={vm.search}
        />
        {vm.tabs.length > 1 && (
          <Tabs
            ariaLabel={title}
            tabs={vm.tabs.map((value) => ({ value, label: t(tabTexts[value]) }))}
            value={vm.tab}
            onSelect={vm.selectTab}
          />
        )}
        {children}
        {vm.status === 'failed' && !hasNothing && (
          <Notice tone="error" action={retry}>
            {failure}
          </Notice>
        )}
        {hasNothing && vm.status === 'failed' && <EmptyState error title={failure} action={retry} />}
        {hasNothing && vm.status === 'loading' && <Skeleton label={t('summary.common.loading')} rows={5} face={FACE} />}
        {hasNothing && vm.status === 'ready' && (
          <div role="status">
            <EmptyState icon={vm.keyword ? <SearchX /> : <Users />} title={t('summary.chatSelector.noData')} />
          </div>
        )}
        <Rows key={`${listKey} ${vm.tab}`} vm={vm} />
      </div>
      <Chosen vm={vm} onRemoved={() => search.current?.focus()} />
    </VZModal>
  );
}

/**
 * Its key holds `listKey` and the tab, for example 'true group', so a change of either builds a
 * new list with a fresh scroll position and row focus. The keyword is left out of the key and
 * handled by the effect below.
 */
function Rows<Tab extends string>({ vm }: { vm: ChoiceVM<Tab> }) {
  const list = useRef<LongListHandle>(null);

  // Most rows outlast a keystroke, which a new list would draw anew.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another keyword finds its best rows at the top
  useLayoutEffect(() => {
    // Runs before the browser paints, so the old scroll position is not seen with the new rows.
    // There is no list to scroll while nothing matches, hence the optional calls.
    list.current?.scroller?.scrollTo({ top: 0 });
  }, [vm.keyword]);

  // Comes after the hooks, which React needs to run in the same order at every drawing.
  if (vm.rows.length === 0) return null;
  return (
    <ChoiceList
      ref={list}
      items={vm.rows}
      keyOf={({ chat }) => chat.chat_id}
      nameOf={({ chat }) => vm.nameOf(chat)}
      rowHeight={ROW_HEIGHT}
      isChosen={({ chat }) => vm.isChosen(chat)}
      isFull={vm.isFull}
      isNested={({ isNested }) => isNested}
      onToggle={({ chat }) => vm.toggle(chat)}
    >
      {({ chat }) => <Chat chat={chat} name={vm.nameOf(chat)} />}
    </ChoiceList>
  );
}

/**
 * Draws a person as well as a chat, since people are turned into chat candidates. The name is
 * passed in because the view model decides how each kind is called.
 */
function Chat({ chat, name }: { chat: ChatCandidate; name: string }) {
  const { t } = useI18n();
  // A count of 0 is shown; only null and undefined leave it out.
  const { member_count: count } = chat;
  return (
    <span className="vz-summary-choice__chat">
      <VZAvatar channel={channelOfChat(chat)} size={FACE} lazy />
      <CutText>{name}</CutText>
      {chat.is_bot && <AiBadge size="small" />}
      {chat.is_archived && <Tag>{t('summary.chatSelector.archivedTag')}</Tag>}
      {count != null && (
        <span className="vz-summary-choice__count">{t('summary.common.peopleCount', { values: { count } })}</span>
      )}
    </span>
  );
}

/** `onRemoved` takes the focus from the button that is gone. */
function Chosen<Tab extends string>({ vm, onRemoved }: { vm: ChoiceVM<Tab>; onRemoved(): void }) {
  // Draws from `vm.chosen` and not from the rows, so an item stays listed and removable when
  // another tab or keyword hides it on the left.
  const { t } = useI18n();
  // Makes the heading with the count the name of the section.
  const id = useId();
  const { chosen, maxSelect: max } = vm;
  return (
    <section className="vz-summary-choice__chosen" aria-labelledby={id}>
      <h3 id={id} aria-live="polite">
        {t('summary.common.selectedCount', { values: { count: chosen.length, max } })}
      </h3>
      <ul>
        {chosen.map((chat) => (
          <li key={chat.chat_id}>
            <VZAvatar channel={channelOfChat(chat)} size={FACE} />
            <CutText>{vm.nameOf(chat)}</CutText>
            <IconButton
              size="sm"
              tooltip={false}
              icon={<X />}
              label={t('base.common.remove', { values: { name: vm.nameOf(chat) } })}
              onClick={() => {
                // Whatever stands here is chosen, so toggling it can only remove it, and that
                // works at the limit too.
                vm.toggle(chat);
                onRemoved();
              }}
            />
          </li>
        ))}
      </ul>
    </section>
  );
}

// What the lists of people, bots and groups are made of.
import type { ComponentProps, ReactNode } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LongList } from '@/framework/controls/LongList';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import './rows.css';

export const ITEM_HEIGHT = 44;
export const HEADING_HEIGHT = 28;

export const personRef = (uid: string): ChannelRef => ({ channelID: uid, channelType: CHANNEL_TYPE_PERSON });

interface RowListProps<Item> extends Omit<ComponentProps<typeof LongList<Item>>, 'rowHeight' | 'children'> {
  rowHeight?: number | ((item: Item) => number);
  /** The row's control takes the tab index. */
  children(item: Item, tabIndex: number): ReactNode;
}

/** A long list that is one stop for the Tab key; the arrow keys step through its rows. */
export function RowList<Item>({ rowHeight = ITEM_HEIGHT, children: drawRow, ...props }: RowListProps<Item>) {
  const { handlers, tabIndexOf } = useRowFocus(props.items.length);
  return (
    <LongList className="vz-rows" rowHeight={rowHeight} {...handlers} {...props}>
      {(item, index) => drawRow(item, tabIndexOf(index))}
    </LongList>
  );
}

interface EntryRowProps {
  channel: ChannelRef;
  name: string;
  /** Sits on the picture's corner. */
  presence?: ReactNode;
  /** Behind the name. */
  badges?: ReactNode;
  selected?: boolean;
  tabIndex: number;
  onClick(): void;
}

export function EntryRow({ channel, name, presence, badges, selected, ...attributes }: EntryRowProps) {
  return (
    <button type="button" className="vz-entry" aria-current={selected || undefined} {...attributes}>
      <span className="vz-entry__face">
        <VZAvatar channel={channel} />
        {presence}
      </span>
      <CutText>{name}</CutText> {badges}
    </button>
  );
}

interface PersonProps {
  person: { uid: string; name: string; avatar?: string; robot?: boolean };
  size?: number;
}

/** Somebody who can be picked. */
export function Person({ person: { uid, name, avatar, robot }, size }: PersonProps) {
  return (
    <span className="vz-person">
      <VZAvatar channel={personRef(uid)} src={avatar} size={size} />
      <CutText>{name}</CutText> {robot && <AiBadge size="small" />}
    </span>
  );
}

/** Stands above the first of the rows that it names. */
export function RowHeading({ children }: { children: string }) {
  return <h3 className="vz-rows__heading">{children}</h3>;
}

interface AwaitedListProps {
  /** Why the list is missing; the text may be empty. Without it the list is still loading. */
  failure: string | undefined;
  failureTitle?: string;
  onRetry(): void;
}

/** Stands in for a list that isn't there. */
export function AwaitedList({ failure, failureTitle, onRetry }: AwaitedListProps) {
  const { t } = useI18n();
  if (failure === undefined) return <Skeleton face={32} label={t('contacts.list.loading')} />;
  return (
    <EmptyState
      error
      title={failureTitle ?? t('contacts.list.loadFailed')}
      description={failure}
      action={<VZButton onClick={() => onRetry()}>{t('base.filePreview.retry')}</VZButton>}
    />
  );
}

/*
 * Draws the first few hits of each kind in one list, every kind in a section of its own with a
 * button that leads to its tab. The exported panel decides whether there is anything to ask, and
 * shows a hint if not; the hooks that ask run one component further down. There the results of all
 * kinds are gathered and held until none is loading any more. The digest then draws the sections
 * that have something to tell, and each section offers to ask again for its own kind alone.
 */
import { type ReactNode, useId, useRef } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ChatQuery } from '../chats/ChatOverview';
import { ConversationName } from '../chats/GlobalChatSearchPanel';
import type { ConversationSummary } from '../chats/mapOverview';
import { ItemContacts, ItemGroup } from '../classic/classicRows';
import { EntryLine, EntryRow } from '../classic/EntryRow';
import { docIcon } from '../classic/hitIcons';
import { driveHitKey } from '../documents/DrivePager';
import { DriveSearchResultItem } from '../documents/documentRows';
import { hasGlobalSearchCriteria } from '../global/filters/globalFilterRules';
import type { GlobalSearchVM } from '../global/GlobalSearchVM';
import { type GlobalTab, type SearchFeatures, tabLabelKey } from '../global/tabRules';
import { ChannelSearchSnippetContent as Snippet } from '../results/ChannelSearchSnippetContent';
import { FileResultItem } from '../results/FileResultItem';
import { searchItemKey } from '../service/searchRecords';
import { HeldResults } from '../workspace/HeldResults';
import { ListFooter, SearchEmpty, SearchLoading } from '../workspace/SearchStates';
import { useSegments } from './useSegments';
import type { TopResults } from './useTopResults';
import './GlobalSearchAllPanel.css';

interface PanelProps extends ChatQuery {
  vm: GlobalSearchVM;
  features: SearchFeatures;
  isActive: boolean;
}

/** A digest of all the other tabs. It keeps nothing while one of them is shown. */
export function GlobalSearchAllPanel(props: PanelProps) {
  const { keyword, filters, isActive } = props;
  const { t } = useI18n();
  // Segments leaves the tree here, so its hooks ask anew when the tab is shown again.
  if (!isActive) return null;
  // What is enough for either of the two tabs is enough for the digest. The hooks live in Segments
  // because they may not be called conditionally in this component.
  if (hasGlobalSearchCriteria('messages', keyword, filters) || hasGlobalSearchCriteria('files', keyword, filters))
    return <Segments {...props} />;
  return <SearchEmpty queryStarted={false} emptyHint={t('base.globalSearch.startHint')} />;
}

function Segments({ vm, features, ...query }: PanelProps) {
  const { classic } = vm;
  const top = useSegments(query, classic, features);
  // Contacts and groups carry neither `loading` nor `failed`, so the classic search is consulted
  // by itself below. Once it has failed it no longer counts as loading, or the failure would hold
  // back the other kinds for good.
  const segments = Object.values(top);
  // Held until all are there, or each that comes would push away those below.
  const loading = segments.some((results) => results.loading) || !(classic.isCurrent || classic.failed);
  return (
    <HeldResults inPlace loading={loading} isEmpty={!segments.some(isShown)}>
      <Digest {...query} vm={vm} top={top} />
    </HeldResults>
  );
}

interface DigestProps extends Pick<PanelProps, 'vm' | 'keyword' | 'dataSource'> {
  top: ReturnType<typeof useSegments>;
}

/**
 * Draws the sections in a fixed order, or a single state for the whole list if there is no section
 * to draw.
 */
function Digest({ vm, keyword, dataSource, top }: DigestProps) {
  const { t } = useI18n();

  // A failure of the classic search is told above.
  if (!Object.values(top).some(isShown) && !vm.classic.failed) {
    // Until the classic search is current, its contacts and groups are handed over as empty lists.
    // That doesn't mean yet that nothing was found.
    if (!vm.classic.isCurrent) return <SearchLoading />;
    return <SearchEmpty queryStarted noResultsHint={t('base.globalSearch.aggregated.emptyHint')} />;
  }

  // `tab` chooses both the heading and where the button leads, so the two can't differ. The type
  // parameter ties each `row` to the hits of its own kind; its trailing comma keeps a TSX parser
  // from taking it for a tag.
  const segment = <Hit,>(tab: GlobalTab, results: TopResults<Hit>, row: (hit: Hit) => ReactNode) =>
    isShown(results) && (
      <Segment title={t(tabLabelKey(tab))} results={results} onMore={() => vm.selectTab(tab)}>
        {results.items.map(row)}
      </Segment>
    );
  return (
    <div className="vz-search-digest">
      {segment('contacts', top.contacts, (hit) => (
        <ItemContacts key={hit.channel_id} hit={hit} onClick={vm.openContact} />
      ))}
      {segment('groups', top.groups, (hit) => (
        <ItemGroup key={hit.channel_id} hit={hit} onClick={vm.openGroup} />
      ))}
      {segment('messages', top.messages, (each) => (
        <ConversationRow key={each.key} conversation={each} keyword={keyword} onClick={() => vm.showHitsOf(each.key)} />
      ))}
      {segment('files', top.files, (item) => (
        <FileResultItem
          key={searchItemKey(item)}
          item={item}
          keyword={keyword}
          getSender={dataSource.getSender}
          onLocate={vm.locate}
        />
      ))}
      {segment('docs', top.docs, (hit) => (
        <EntryRow
          key={hit.docId}
          picture={docIcon(hit.docType)}
          name={hit.title || hit.docId}
          onClick={() => vm.openDoc(hit)}
        />
      ))}
      {segment('drive', top.drive, (hit) => (
        <DriveSearchResultItem key={driveHitKey(hit)} hit={hit} onOpen={vm.openDriveHit} />
      ))}
    </div>
  );
}

/**
 * A kind that failed without any hits is still shown, as its section holds the button to ask
 * again. `{ items: [] }` without flags gives false: such a kind was not asked or found nothing.
 */
function isShown({ items, loading, failed }: TopResults<unknown>): boolean {
  return Boolean(items.length > 0 || loading || failed);
}

/**
 * Only the flags and `retry` are read from `results`. The rows arrive drawn, as children, so the
 * type of the hits doesn't matter here.
 */
interface SegmentProps {
  title: string;
  results: TopResults<unknown>;
  onMore(): void;
  children: ReactNode;
}

function Segment({ title, results, onMore, children }: SegmentProps) {
  const { t } = useI18n();
  // Names the section, and also describes its button, whose label is the same in every section.
  const titleId = useId();
  const more = useRef<HTMLButtonElement>(null);

  function askAgain() {
    // The button goes with the failure, and the focus must not.
    more.current?.focus();
    // Contacts and groups come without a `retry`. They never carry `failed` either, so their
    // sections don't show this button.
    results.retry?.();
  }

  const retry = (
    <VZButton size="sm" onClick={askAgain}>
      {t('base.workspaceGroup.retry')}
    </VZButton>
  );
  // Rows, loading line and failure don't exclude one another: hits that are there stay drawn while
  // more are loading or after a failure.
  return (
    <section className="vz-search-digest__segment" aria-labelledby={titleId} aria-busy={results.loading}>
      <div className="vz-search-digest__head">
        <h3 id={titleId} className="vz-global-search__heading">
          {title}
        </h3>
        <VZButton ref={more} size="sm" variant="ghost" aria-describedby={titleId} onClick={onMore}>
          {t('base.globalSearch.all.more')}
        </VZButton>
      </div>
      {children}
      <ListFooter loading={results.loading && t('base.channelSearch.loading')} />
      {results.failed && (
        <Notice tone="error" action={retry}>
          {t('base.globalSearch.searchFailedRetry')}
        </Notice>
      )}
    </section>
  );
}

interface ConversationRowProps {
  conversation: ConversationSummary;
  keyword: string;
  onClick(): void;
}

function ConversationRow({ conversation, keyword, onClick }: ConversationRowProps) {
  const [first] = conversation.preview;
  // `||` rather than `??`, so that an empty text is passed over too. A forward with the text ''
  // shows the first message inside it, and a file without any text shows its name. With an empty
  // preview all three are undefined and the line stays blank.
  const text = first?.text || first?.forward?.innerMessages?.[0]?.text || first?.file?.name;
  return (
    <EntryRow
      picture={<VZAvatar channel={conversation.pictured} />}
      name={<ConversationName conversation={conversation} />}
      onClick={onClick}
    >
      <EntryLine>{text && <Snippet text={text} keyword={keyword} />}</EntryLine>
    </EntryRow>
  );
}

/*
 * Shows a dialog in which documents are searched, listed page by page and ticked up to a limit.
 * The view model holds the source, the words and the ticks, while the components here read it and
 * hand events back to it. Rows arrive through its pager, and the ticked documents leave through
 * `onConfirm`.
 */
import { FileText, SearchX } from 'lucide-react';
import type { ReactNode } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Search } from '@/framework/controls/Search';
import { Tabs } from '@/framework/controls/Tabs';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedForm } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener, useViewModel } from '@/framework/viewModel/useViewModel';
import { PagedResults } from '@/search/workspace/PagedResults';
import { ChoiceList } from '../ChoiceList';
import { DocumentChoiceVM } from './DocumentChoiceVM';
import type { ChosenDocument, DocSearchItem } from './documentRecords';
import './DocumentSelectorModal.css';

const MAX_DOCUMENTS = 10;
const ROW_HEIGHT = 48;
/**
 * Each value is the view model's source and also the end of two text keys, so another source needs
 * a text under `source.` and one under `empty.` as well.
 */
const SOURCES = ['recent', 'mine'] as const;

interface DocumentSelectorProps {
  /** The caller owns it, and hides the dialog after each of the calls below. */
  visible: boolean;
  selected: readonly ChosenDocument[];
  onConfirm(documents: ChosenDocument[]): void;
  onCancel(): void;
}

/** Chooses the documents that a summary reads. Each opening starts anew. */
export function DocumentSelectorModal(props: DocumentSelectorProps) {
  // Hiding removes the inner component together with its view model, so the next opening builds a
  // new one from `selected`. Hiding it by style alone would keep the old words and ticks.
  return props.visible ? <DocumentSelector {...props} /> : null;
}

function DocumentSelector({ selected, onConfirm, onCancel }: DocumentSelectorProps) {
  const { t } = useI18n();
  // The limit goes to the view model here and into the count text below, so both have to use the
  // same constant.
  const vm = useViewModel(() => new DocumentChoiceVM(selected, MAX_DOCUMENTS));
  // Closing the dialog itself passes through this check for a changed choice before it reaches
  // `onCancel`. The Cancel button in the footer gets `onCancel` directly and skips the check.
  const close = useUnfinishedForm(vm.isChanged, onCancel);
  const count = { count: vm.chosen.length, max: MAX_DOCUMENTS };
  // The button for further rows doubles as the retry button, so its label depends on whether
  // paging has failed.
  const texts = {
    loading: t('summary.documentPicker.loading'),
    failed: t('summary.documentPicker.searchFailed'),
    loadMore: t(vm.pager.paginationFailed ? 'summary.common.retry' : 'summary.documentPicker.loadMore'),
    moreFailed: t('summary.documentPicker.loadMoreFailed'),
  };
  return (
    <VZModal
      visible
      className="vz-summary-documents"
      width={520}
      title={t('summary.documentPicker.title')}
      onCancel={close}
      footerConfig={{
        okText: t('summary.common.confirm'),
        cancelText: t('summary.common.cancel'),
        // The caller gets a new array and can keep or change it without touching the one that the
        // view model holds.
        onOk: () => onConfirm([...vm.chosen]),
        onCancel,
      }}
    >
      <Search
        autoFocus
        placeholder={t('summary.documentPicker.searchPlaceholder')}
        value={vm.keyword}
        onChange={vm.search}
      />
      <Tabs
        ariaLabel={t('summary.documentPicker.title')}
        tabs={SOURCES.map((value) => ({ value, label: t(`summary.documentPicker.source.${value}`) }))}
        value={vm.source}
        onSelect={vm.selectSource}
      />
      <p className="vz-summary-documents__count">
        <b aria-live="polite">{t('summary.documentPicker.selectedCount', { values: count })}</b>{' '}
        {t('summary.documentPicker.supportedTypesHint')}
      </p>
      <PagedResults pager={vm.pager} texts={texts} empty={<NoDocuments vm={vm} />} alwaysOfferMore>
        {(list) => <Documents vm={vm} items={list.rows} footer={list.footer} />}
      </PagedResults>
    </VZModal>
  );
}

/**
 * With words typed, the message says that nothing was found; otherwise it is the empty text of the
 * current source. The keyword is trimmed as in `listDocuments`, so a few blanks count as no search
 * in both places.
 */
function NoDocuments({ vm: { keyword, source } }: { vm: DocumentChoiceVM }) {
  const { t } = useI18n();
  return (
    <div role="status">
      {keyword.trim() ? (
        <EmptyState icon={<SearchX />} title={t('summary.documentPicker.noResults')} />
      ) : (
        <EmptyState icon={<FileText />} title={t(`summary.documentPicker.empty.${source}`)} />
      )}
    </div>
  );
}

interface DocumentsProps {
  vm: DocumentChoiceVM;
  items: readonly DocSearchItem[];
  footer: ReactNode;
}

/** They can also be ticked while other words are searched for. */
function Documents({ vm, items, footer }: DocumentsProps) {
  // The rows are drawn inside `PagedResults`, and a tick changes the view model without giving
  // this component new props. It therefore listens for itself.
  useListener(vm);
  return (
    <ChoiceList
      items={items}
      keyOf={({ docId }) => docId}
      nameOf={({ title }) => title}
      rowHeight={ROW_HEIGHT}
      isChosen={(document) => vm.isChosen(document)}
      isFull={vm.isFull}
      onToggle={(document) => vm.toggle(document)}
      footer={footer}
    >
      {(document) => <DocumentLines document={document} />}
    </ChoiceList>
  );
}

/**
 * The date is left out only for null, the mark of an unusable time. A plain truth test would also
 * hide a time of 0.
 */
function DocumentLines({ document: { title, updatedAt } }: { document: DocSearchItem }) {
  const { format } = useI18n();
  return (
    <span className="vz-summary-documents__document">
      <FileText aria-hidden />
      <span className="vz-summary-documents__lines">
        <CutText>{title}</CutText>
        {updatedAt !== null && <small>{format.date(updatedAt)}</small>}
      </span>
    </span>
  );
}

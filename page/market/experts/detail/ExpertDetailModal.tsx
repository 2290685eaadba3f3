/*
 * Shows one expert or squad in a dialog that can fill in two steps. A view model loads the full
 * record; until it arrives, the head and the introduction are drawn from the given item if that is
 * a list entry, or else only its name is shown. The loaded record then takes the place of the
 * entry. The body waits for the record itself: it shows a skeleton or an error with a retry, and
 * afterwards the view that fits the kind.
 */
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { DetailHead } from '../../parts/DetailHead';
import { ownerOf } from '../../parts/listedPlugin';
import { PublisherLine } from '../../parts/PublisherLine';
import { ExpertIcon } from '../ExpertIcon';
import type { ExpertListItem, ExpertRef } from '../records';
import { ExpertDetailVM } from './ExpertDetailVM';
import { ExpertSpecView } from './ExpertSpecView';
import { SquadView } from './SquadView';
import './ExpertDetailModal.css';

interface ExpertDetailModalProps {
  /** What is known of it already shows at once. */
  item: ExpertRef | ExpertListItem;
  onClose(): void;
}

/** One expert or squad in full. Mount it for one opening, which counts as a view. */
export function ExpertDetailModal({ item, onClose }: ExpertDetailModalProps) {
  // The view model keeps this item in a readonly field and loads by its id and kind, so it can't
  // be turned to another item later.
  const vm = useViewModel(() => new ExpertDetailVM(item));
  const { name } = item;
  // The loaded record wins over the list entry. A bare reference leaves this undefined, which
  // means a plain title and no introduction until the record is there. When loading fails, a list
  // entry still keeps its head above the error.
  const known = vm.detail ?? (isListed(item) ? item : undefined);
  return (
    <VZModal
      visible
      width={880}
      ariaLabel={name}
      className="vz-expert-detail"
      header={known ? <Head item={known} /> : <h2 className="vz-modal-title">{name}</h2>}
      onCancel={onClose}
    >
      <div className="vz-expert-detail__body">
        {known && <Introduction item={known} />}
        <Body vm={vm} />
      </div>
    </VZModal>
  );
}

/**
 * Looks for the key, not for its value. An item passes as a list entry as soon as it has "tags",
 * and Introduction then reads the length of that list without another check.
 */
const isListed = (item: ExpertRef): item is ExpertListItem => 'tags' in item;

function Head({ item }: { item: ExpertListItem }) {
  // An empty version stays empty instead of turning into a lone "v", while "1.2.0" is shown as
  // "v1.2.0".
  const { name, category, version } = item;
  return (
    <DetailHead
      icon={<ExpertIcon expert={item} size={48} />}
      title={name}
      tags={[category, version && `v${version}`]}
      line={<PublisherLine {...ownerOf(item)} />}
    />
  );
}

/**
 * Either part is left out when empty. The tags are compared with 0 because React would print a
 * bare 0. Each tag is its own key, which counts on an item not naming the same tag twice.
 */
function Introduction({ item: { summary, tags } }: { item: ExpertListItem }) {
  return (
    <>
      {summary && <p>{summary}</p>}
      {tags.length > 0 && (
        <div className="vz-expert-detail__tags">
          {tags.map((tag) => (
            <Tag key={tag}>
              <CutText>{tag}</CutText>
            </Tag>
          ))}
        </div>
      )}
    </>
  );
}

/**
 * The order of the tests matters. A record that was loaded once stays on screen even if a later
 * renewal fails, because the error is looked at only without one. With neither record nor error
 * the request is still running, also after a retry, since load clears the error first.
 */
function Body({ vm }: { vm: ExpertDetailVM }) {
  const { t } = useI18n();
  const { detail, error } = vm;
  if (detail?.kind === 'squad') return <SquadView squad={detail} vm={vm} />;
  if (detail) return <ExpertSpecView spec={detail} />;
  if (!error) return <Skeleton label={t('mcp.expert.loading')} face={0} />;
  const retry = <VZButton onClick={vm.load}>{t('mcp.list.retry')}</VZButton>;
  return <EmptyState error title={t('mcp.common.loadFailed')} description={error} action={retry} />;
}

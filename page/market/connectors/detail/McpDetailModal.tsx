/*
 * Draws the dialog that shows one connector, with its state in a McpDetailVM. As long as the model
 * has no detail, the body is a skeleton or an error with a retry; afterwards it is the connector's
 * sections, and the head changes along with it. The footer follows the model's deletion state from
 * the two buttons to the question. Confirming runs the deletion in the model first, and only its
 * success reaches the host's callbacks.
 */
import type { ReactNode } from 'react';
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
import { ConnectorIcon } from '../ConnectorIcon';
import type { McpDetail } from '../records';
import { ToolCount } from '../ToolCount';
import { McpDetailVM } from './McpDetailVM';
import { QuickAccess } from './QuickAccess';
import { formatUpdateTime } from './updateTime';
import './McpDetailModal.css';

/**
 * `onEdit` decides whether there is a footer at all, so without it neither editing nor deleting is
 * offered, even if `onDeleted` is given.
 */
interface McpDetailModalProps {
  mcpId: string;
  /** For the user's own connectors, which can also be deleted here. */
  onEdit?: (detail: McpDetail) => void;
  /** The host tells the user. The dialog closes afterwards. */
  onDeleted?: () => void;
  /**
   * Called when the user dismisses the dialog, and after a successful deletion. The host has to
   * unmount the dialog in response.
   */
  onClose(): void;
}

/** One connector in full. Mount it for one opening, which counts as a view of the connector. */
export function McpDetailModal({ mcpId, onEdit, onDeleted, onClose }: McpDetailModalProps) {
  const { t } = useI18n();
  // The model takes the id in its constructor and can't change it later, so another connector
  // needs a new mount.
  const vm = useViewModel(() => new McpDetailVM(mcpId));
  const { detail } = vm;
  // Until the detail arrives a general title stands in, which also names the dialog for screen
  // readers.
  const title = detail?.name ?? t('mcp.detail.title');

  // A false answer means that the deletion failed or that the dialog has gone meanwhile. Neither
  // callback runs then, and after a failure the dialog stays open for another try.
  async function confirmDeletion() {
    if (!(await vm.delete())) return;
    onDeleted?.();
    onClose();
  }

  // Dismissing is ignored while a deletion runs: once unmounted, the model answers false even for
  // a success, and `onDeleted` would not be called. An error counts only without a detail, so a
  // failed renewal leaves the loaded connector on screen.
  return (
    <VZModal
      visible
      width={900}
      ariaLabel={title}
      className="vz-mcp-detail"
      header={detail ? <Head detail={detail} /> : <h2 className="vz-modal-title">{title}</h2>}
      footer={detail && onEdit && <Footer vm={vm} onEdit={() => onEdit(detail)} onConfirm={confirmDeletion} />}
      onCancel={() => vm.deletion !== 'running' && onClose()}
    >
      {detail ? <Body detail={detail} /> : <Waiting vm={vm} />}
    </VZModal>
  );
}

/**
 * The title block above the body, drawn only once the detail is there.
 */
function Head({ detail }: { detail: McpDetail }) {
  const { t } = useI18n();
  const { name, category, version, updatedAt } = detail;
  const owner = ownerOf(detail);
  // The dot stands only between two parts: with an owner but no update time, or the reverse, it is
  // left out.
  const hasOwner = Object.values(owner).some(Boolean);
  const line = (
    <>
      <PublisherLine {...owner} />
      {hasOwner && updatedAt && <span aria-hidden>·</span>}
      {updatedAt && (
        <span title={updatedAt}>{t('mcp.detail.updatedAt', { values: { time: formatUpdateTime(updatedAt) } })}</span>
      )}
    </>
  );
  // A category without a translation appears under its own name. A version 1.2 reads 'v1.2', and a
  // missing one leaves a falsy entry in the list.
  return (
    <DetailHead
      icon={<ConnectorIcon connector={detail} size={48} />}
      title={name}
      tags={[t(`mcp.category.${category}`, { defaultValue: category }), version && `v${version}`]}
      line={line}
    />
  );
}

/**
 * Stands in for the body until there is a detail.
 */
function Waiting({ vm }: { vm: McpDetailVM }) {
  const { t } = useI18n();
  // `load` clears the error before it asks again, so pressing retry brings the skeleton back.
  if (!vm.error) return <Skeleton label={t('skillMarket.common.loading')} face={0} />;
  const retry = <VZButton onClick={vm.load}>{t('mcp.list.retry')}</VZButton>;
  return <EmptyState error title={t('skillMarket.common.loadFailed')} description={vm.error} action={retry} />;
}

/**
 * The tools keep their section even when there are none and show a dash, whereas examples,
 * questions and notes disappear with their headings when empty.
 */
function Body({ detail }: { detail: McpDetail }) {
  const { t } = useI18n();
  const { slogan, tags, tools, usageExamples, faqs, notes } = detail;
  return (
    <div className="vz-mcp-detail__body">
      {slogan && <p className="vz-mcp-detail__slogan">{slogan}</p>}
      <div className="vz-mcp-detail__tags">
        <ToolCount count={detail.toolCount} />
        {tags.map((tag) => (
          <Tag key={tag}>
            <CutText>{tag}</CutText>
          </Tag>
        ))}
      </div>
      <Section symbol="⚡️" title={t('mcp.detail.quickAccess')}>
        <QuickAccess quickStart={detail.quickStart} mcpId={detail.id} />
      </Section>
      <Section symbol="🔧" title={t('mcp.detail.tools')}>
        <Pairs pairs={tools.map((tool) => [tool.name, tool.description])} />
        {tools.length === 0 && '—'}
      </Section>
      {usageExamples.length > 0 && (
        <Section symbol="💬" title={t('mcp.detail.example')}>
          <Texts texts={usageExamples} />
        </Section>
      )}
      {faqs.length > 0 && (
        <Section symbol="❓" title={t('mcp.detail.faq')}>
          <Pairs pairs={faqs.map((faq) => [faq.question, faq.answer])} />
        </Section>
      )}
      {notes.length > 0 && (
        <Section symbol="⚠️" title={t('mcp.detail.notes')}>
          <Texts texts={notes} />
        </Section>
      )}
    </div>
  );
}

/**
 * The label gives the section its accessible name, and the symbol is hidden so that it isn't read
 * aloud.
 */
function Section({ symbol, title, children }: { symbol: string; title: string; children: ReactNode }) {
  return (
    <section aria-label={title}>
      <h3>
        <span aria-hidden>{symbol}</span> {title}
      </h3>
      {children}
    </section>
  );
}

// Names and questions come from strangers, who may repeat them.

function Pairs({ pairs }: { pairs: readonly (readonly [term: string, text: string])[] }) {
  // Two tools of the same name get the keys 0 and 1 and so remain two rows. With the term as key
  // they would clash.
  return (
    <dl>
      {pairs.map(([term, text], place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes its order
        <div key={place}>
          <dt>{term}</dt>
          <dd>{text}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * A plain list for examples and notes, keyed by place for the same reason as the pairs.
 */
function Texts({ texts }: { texts: readonly string[] }) {
  return (
    <ul>
      {texts.map((text, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes its order
        <li key={place}>{text}</li>
      ))}
    </ul>
  );
}

/**
 * The callbacks take no arguments, because the dialog has already bound the detail to them.
 */
interface FooterProps {
  vm: McpDetailVM;
  onEdit(): void;
  /**
   * Leads to the dialog's own handler and not straight to `vm.delete`, since the host must hear of
   * a success.
   */
  onConfirm(): void;
}

/**
 * Deleting takes two steps: the first button only asks, and the request starts with the second.
 */
function Footer({ vm, onEdit, onConfirm }: FooterProps) {
  const { t } = useI18n();
  if (vm.deletion === 'none') {
    return (
      <>
        <VZButton variant="danger" onClick={vm.askToDelete}>
          {t('mcp.detail.delete')}
        </VZButton>
        <VZButton variant="primary" onClick={onEdit}>
          {t('mcp.detail.edit')}
        </VZButton>
      </>
    );
  }
  // 'asked' and 'running' share this view. While running, cancel is disabled, as `keep` would
  // reset the state under a pending request.
  const isRunning = vm.deletion === 'running';
  return (
    <>
      <p className="vz-mcp-detail__question">{t('mcp.delete.confirmBody')}</p>
      <VZButton disabled={isRunning} onClick={vm.keep}>
        {t('mcp.delete.cancel')}
      </VZButton>
      <VZButton variant="danger" loading={isRunning} onClick={onConfirm}>
        {t('mcp.delete.ok')}
      </VZButton>
    </>
  );
}

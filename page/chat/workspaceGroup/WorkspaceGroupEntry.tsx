/*
 * Draws the workspace linked to a group as a button that opens it, next to a disclosure for a
 * flyout with details. The state comes in through props and clicks go out through callbacks, so
 * apart from whether the flyout is open nothing is kept here. Without a workspace, a single button
 * stands for loading or failure. With one, errors and progress show inside the flyout, which also
 * offers management or says why it is not available.
 */
import { Boxes, ChevronDown, RefreshCw, X } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { Notice } from '@/framework/controls/Notice';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { WorkspaceAction } from './WorkspaceGroupVM';
import { canManageRelation, type WorkspaceGroupContext } from './workspaceGroupHost';
import './WorkspaceGroupEntry.css';

/**
 * The callbacks return nothing: how an action went is seen in `busy`, `refreshing` and `error` on
 * a later render. `error` is display text and is shown as it comes.
 */
interface WorkspaceGroupEntryProps {
  workspace: WorkspaceGroupContext | null;
  busy?: WorkspaceAction;
  refreshing: boolean;
  error?: string;
  /**
   * Read on the first render only; a later change doesn't open or close the flyout.
   */
  defaultOpen?: boolean;
  onOpen(): void;
  onManage(): void;
  onRetry(): void;
}

/**
 * Narrows the workspace to a present one, so the components below the check needn't repeat it.
 */
type LinkedProps = WorkspaceGroupEntryProps & { workspace: WorkspaceGroupContext };

/** The workspace behind a group's name; while none is known, a button that asks again. */
export function WorkspaceGroupEntry(props: WorkspaceGroupEntryProps) {
  const { t } = useI18n();
  const { workspace, refreshing, error, onRetry } = props;
  // A group without a workspace takes no room in the header unless an answer is pending or has
  // failed.
  if (!workspace && !refreshing && !error) return null;
  // Used only without a workspace. The check above then guarantees an error whenever nothing is
  // refreshing, so the label can't contain the word undefined.
  const retryLabel = refreshing ? t('base.workspaceGroup.refreshing') : `${error} ${t('base.workspaceGroup.retry')}`;
  return (
    // biome-ignore lint/a11y: it only keeps clicks from the header behind it
    <span className="vz-workspace" data-desktop-chrome="control" onClick={(event) => event.stopPropagation()}>
      {workspace ? (
        <LinkedWorkspace {...props} workspace={workspace} />
      ) : (
        <IconButton size="sm" icon={<RefreshCw />} label={retryLabel} loading={refreshing} onClick={onRetry} />
      )}
    </span>
  );
}

/**
 * Opening is blocked during an action, a refresh or a standing error, while the disclosure stays
 * usable so the user can still reach the error and its retry button.
 */
function LinkedWorkspace(props: LinkedProps) {
  const { t } = useI18n();
  const { workspace, busy, refreshing, error } = props;
  // Prefixes the ids that the ARIA attributes refer to, so that several entries on one page don't
  // point at each other's details.
  const id = useId();
  const disclosure = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(props.defaultOpen ?? false);
  const openLabel = t('base.workspaceGroup.open', { values: { name: workspace.projectName } });

  // A new error opens the flyout, where its text and the retry button are. The effect depends on
  // the error alone, so a user who closes the flyout isn't overruled until the error changes or
  // comes back after being cleared.
  useEffect(() => {
    if (error) setOpen(true);
  }, [error]);

  return (
    <>
      <Tooltip content={workspace.canOpen ? openLabel : t('base.workspaceGroup.noAccess')}>
        <VZButton
          className="vz-workspace__open"
          variant="ghost"
          size="sm"
          icon={<Boxes />}
          aria-label={openLabel}
          loading={busy === 'open'}
          disabled={!workspace.canOpen || !!busy || refreshing || !!error}
          onClick={props.onOpen}
        >
          {workspace.projectName}
        </VZButton>
      </Tooltip>
      <IconButton
        ref={disclosure}
        size="sm"
        icon={<ChevronDown />}
        label={t('base.workspaceGroup.details')}
        aria-haspopup="dialog"
        aria-expanded={open}
        aria-controls={open ? `${id}-details` : undefined}
        onClick={() => setOpen(!open)}
      />
      <NavFlyout
        open={open}
        onOpenChange={setOpen}
        triggerRef={disclosure}
        placement="bottom-start"
        size="lg"
        role="dialog"
        ariaLabelledby={`${id}-title`}
      >
        <Details {...props} id={id} onClose={() => setOpen(false)} />
      </NavFlyout>
    </>
  );
}

/**
 * `on` gathers the remaining props, of which the callbacks are used here.
 */
function Details({ id, workspace, busy, refreshing, error, ...on }: LinkedProps & { id: string; onClose(): void }) {
  const { t } = useI18n();
  // Retrying and managing both wait for a running action or refresh. Managing is also blocked by
  // an error, whereas retrying is the way out of one.
  const isWaiting = !!busy || refreshing;
  const retry = (
    <VZButton size="sm" disabled={isWaiting} onClick={on.onRetry}>
      {t('base.workspaceGroup.retry')}
    </VZButton>
  );

  // The details close before the action starts. Should it fail, the error arrives as a prop and
  // the effect in `LinkedWorkspace` opens them again.
  function manage() {
    on.onClose();
    on.onManage();
  }

  return (
    <div id={`${id}-details`} className="vz-workspace__details">
      <div className="vz-workspace__head">
        <h3 id={`${id}-title`}>{t('base.workspaceGroup.title')}</h3>
        <IconButton size="sm" icon={<X />} label={t('base.common.close')} tooltip={false} onClick={on.onClose} />
      </div>
      <dl className="vz-workspace__facts">
        <dt>{t('base.workspaceGroup.workspace')}</dt>
        <dd>{workspace.projectName}</dd>
        <dt>{t('base.workspaceGroup.linkedBy')}</dt>
        <dd>{workspace.linkedByName || t('base.workspaceGroup.unknown')}</dd>
      </dl>
      {!workspace.canOpen && <p className="vz-workspace__note">{t('base.workspaceGroup.noAccess')}</p>}
      {!canManageRelation(workspace) && <p className="vz-workspace__note">{t(readOnlyReason(workspace))}</p>}
      {error && (
        <Notice tone="error" action={retry}>
          {error}
        </Notice>
      )}
      {refreshing && (
        <p className="vz-workspace__note" role="status">
          {t('base.workspaceGroup.refreshing')}
        </p>
      )}
      {canManageRelation(workspace) && (
        <VZButton block loading={busy === 'manage'} disabled={isWaiting || !!error} onClick={manage}>
          {t('base.workspaceGroup.manage')}
        </VZButton>
      )}
    </div>
  );
}

/**
 * Asked only when the relation can't be managed. The first match wins: an all-member group with
 * the reason `denied` is still reported as managed by the system. A missing or different reason
 * ends as plain read-only.
 */
function readOnlyReason({ isAllMemberGroup, manageDisabledReason }: WorkspaceGroupContext) {
  if (isAllMemberGroup) return 'base.workspaceGroup.systemManaged';
  if (manageDisabledReason === 'unavailable') return 'base.workspaceGroup.permissionUnavailable';
  return manageDisabledReason === 'denied' ? 'base.workspaceGroup.permissionDenied' : 'base.workspaceGroup.readOnly';
}

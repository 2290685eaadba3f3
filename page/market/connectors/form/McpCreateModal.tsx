/*
 * Draws the connector form in a modal, to create a connector, edit one or submit a new version.
 * One ConnectorFormVM holds the draft, the step, the entry mode and the state of saving; the parts
 * here read it and call back into it. In create mode the user can switch between the steps and the
 * import panel, which has no footer. The footer's saving buttons appear on the last step and lead
 * to `save`, whose outcome goes to the host.
 */
import { ArrowLeft, ArrowRight, TriangleAlert } from 'lucide-react';
import { Segments } from '@/framework/controls/Segments';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { type SaveHost, tellOutcome } from '../../parts/saveOutcome';
import type { McpDetail } from '../records';
import { BasicsStep } from './BasicsStep';
import { ConnectionStep } from './ConnectionStep';
import { ConnectorFormVM } from './ConnectorFormVM';
import { STEPS, type Step } from './connectorDraft';
import { DocsStep } from './DocsStep';
import { ImportPanel } from './ImportPanel';
import './McpCreateModal.css';

interface McpCreateModalProps extends SaveHost {
  /** Without a connector the form publishes a new one. */
  editing?: McpDetail;
  /** Prepares the next version of a listed connector, which stays as it is until that is approved. */
  reviewMode?: boolean;
}

const TITLES = {
  create: 'mcp.create.title',
  edit: 'mcp.edit.title',
  review: 'skillMarket.plugin.actionUpgrade',
} as const;
const STEP_NAMES = {
  basics: 'mcp.create.stepBasic',
  connection: 'mcp.create.stepConnect',
  docs: 'mcp.create.stepDocs',
} as const;
/**
 * Looked up by `vm.step`, as STEP_NAMES is by the step bar, so a step that is added to STEPS needs
 * an entry in both.
 */
const STEP_VIEWS = { basics: BasicsStep, connection: ConnectionStep, docs: DocsStep };

/** The form of a connector. Mount it for one opening. */
export function McpCreateModal({ editing, reviewMode, ...host }: McpCreateModalProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ConnectorFormVM(editing, reviewMode));
  const leave = useUnfinishedWork(vm);
  const isImport = vm.entryMode === 'json';
  const StepView = STEP_VIEWS[vm.step];
  // While a save runs, `||` stops here and closing does nothing. Otherwise `leave` gets the host's
  // `onClose` and deals with unfinished work first.
  const close = () => vm.isSaving || leave(host.onClose);

  // `publishes` is false for the plain save and true for publishing and for submitting a new
  // version.
  async function save(publishes: boolean) {
    tellOutcome(await vm.save(publishes), host);
  }

  return (
    <VZModal
      visible
      size="lg"
      title={t(TITLES[vm.mode])}
      className="vz-connector-form"
      footer={isImport ? null : <Footer vm={vm} onSave={save} onCancel={close} />}
      onCancel={close}
    >
      {/* What is typed after a press on "Save" would be lost. */}
      <div className="vz-connector-form__content" inert={vm.isSaving}>
        {vm.mode === 'create' && (
          <Segments
            ariaLabel={t(TITLES.create)}
            className="vz-connector-form__modes"
            options={[
              { value: 'manual', label: t('mcp.create.modeManual') },
              { value: 'json', label: t('mcp.create.modeJson') },
            ]}
            value={vm.entryMode}
            onChange={vm.setEntryMode}
          />
        )}
        {isImport ? (
          <ImportPanel vm={vm} />
        ) : (
          <>
            <StepBar current={vm.step} onSelect={vm.showStep} />
            <div key={vm.step} ref={beginStep} className="vz-connector-form__step">
              <StepView vm={vm} />
            </div>
          </>
        )}
      </div>
    </VZModal>
  );
}

/** A step shows from its top on. Its first control takes the focus when the button that led to it has gone. */
function beginStep(step: HTMLElement | null) {
  // The step's `key` mounts a new element for each step, which makes React call this ref again. It
  // has to stay outside the component: a function made anew in each render would be called each
  // time and scroll up while one types. React also passes null when the element goes, hence the
  // `?.`.
  step?.closest('.vz-modal-body')?.scrollTo({ top: 0 });
  // Focus falls back to the body when the focused element is removed. Otherwise a control that
  // still exists, such as a button of the step bar, keeps it.
  if (document.activeElement !== document.body) return;
  step?.querySelector<HTMLElement>('button, input, select')?.focus({ preventScroll: true });
}

/**
 * A step counts as done by its place alone, not by what was filled in: on 'docs' both steps before
 * it do. `|| undefined` leaves the attribute out, since React would write out `data-done="false"`,
 * which a selector for `[data-done]` matches too.
 */
function StepBar({ current, onSelect }: { current: Step; onSelect(step: Step): void }) {
  const { t } = useI18n();
  return (
    <ol className="vz-connector-form__steps">
      {STEPS.map((step, place) => (
        <li key={step} data-done={place < STEPS.indexOf(current) || undefined}>
          <button type="button" aria-current={step === current ? 'step' : undefined} onClick={() => onSelect(step)}>
            <span aria-hidden>{place + 1}</span>
            {t(STEP_NAMES[step])}
          </button>
        </li>
      ))}
    </ol>
  );
}

interface FooterProps {
  vm: ConnectorFormVM;
  onSave(publishes: boolean): void;
  onCancel(): void;
}

function Footer({ vm, onSave, onCancel }: FooterProps) {
  const { t } = useI18n();
  const isLast = vm.step === STEPS.at(-1);
  return (
    <>
      {vm.step !== STEPS[0] && (
        <VZButton className="vz-connector-form__previous" icon={<ArrowLeft />} onClick={vm.previous}>
          {t('mcp.create.prev')}
        </VZButton>
      )}
      {!isLast && (
        <VZButton variant="primary" className="vz-connector-form__next" icon={<ArrowRight />} onClick={vm.next}>
          {t('mcp.create.next')}
        </VZButton>
      )}
      {isLast && <SharedSecrets keys={vm.sharedSecrets} />}
      {isLast && vm.mode === 'review' && (
        <VZButton
          variant="primary"
          loading={vm.isSaving}
          disabled={Boolean(vm.versionError)}
          onClick={() => onSave(true)}
        >
          {t('skillMarket.plugin.actionUpgrade')}
        </VZButton>
      )}
      {isLast && vm.mode !== 'review' && <SaveButtons vm={vm} onSave={onSave} onCancel={onCancel} />}
    </>
  );
}

/**
 * Without keys this returns false, which React draws as nothing.
 */
function SharedSecrets({ keys }: { keys: readonly string[] }) {
  const { t } = useI18n();
  return (
    keys.length > 0 && <Warning>{t('mcp.create.sharedSecretWarning', { values: { keys: keys.join(', ') } })}</Warning>
  );
}

/**
 * `children` has to be a string because it also serves as the `title` attribute.
 */
const Warning = ({ children }: { children: string }) => (
  <p className="vz-connector-form__warning" title={children}>
    <TriangleAlert size={16} aria-hidden />
    {children}
  </p>
);

/**
 * `vm.saving` names the save that is running: its button shows as loading and the other one is
 * disabled, so a second save can't start beside it. Where publication is offered, the plain save
 * steps back to a secondary button that saves a draft.
 */
function SaveButtons({ vm, onSave, onCancel }: FooterProps) {
  const { t } = useI18n();
  const offersPublication = vm.offersPublication;
  return (
    <>
      {offersPublication && !vm.mayPublish && <Warning>{t('skillMarket.review.changelogRequired')}</Warning>}
      <VZButton disabled={vm.isSaving} onClick={onCancel}>
        {t('skillMarket.common.cancel')}
      </VZButton>
      <VZButton
        variant={offersPublication ? 'secondary' : 'primary'}
        loading={vm.saving === 'save'}
        disabled={vm.saving === 'publish'}
        onClick={() => onSave(false)}
      >
        {t(offersPublication ? 'skillMarket.plugin.actionSaveDraft' : 'skillMarket.common.save')}
      </VZButton>
      {offersPublication && (
        <VZButton
          variant="primary"
          loading={vm.saving === 'publish'}
          disabled={!vm.mayPublish || vm.saving === 'save'}
          onClick={() => onSave(true)}
        >
          {t('skillMarket.plugin.actionPublish')}
        </VZButton>
      )}
    </>
  );
}

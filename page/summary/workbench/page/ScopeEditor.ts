/*
 * Changes the scope of a summary: its chats, documents, participants, period, template and
 * reference. The choose methods and remove build a new scope and hand it to #change, which gives
 * it to the controller at once or, if a preview or proposal is at stake, after the user has
 * confirmed. The scope itself stays in the controller's model; the editor holds just the open
 * picker and the question being asked. Follow-up work, such as a notice or text for the composer,
 * is passed along as a callback, so a change that is refused has no side effects.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { toast } from '@/framework/controls/toast';
import { type ConfirmHandle, vzConfirm } from '@/framework/controls/vzConfirm';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { MemberCandidate } from '../../selectors/ChatSelectorModal';
import type { DocSearchItem } from '../../selectors/documents/documentRecords';
import type { ChatCandidate, SummaryTaskReference } from '../../service/records';
import type { SummaryTimeRange } from '../../service/timeRanges';
import type { SummaryWorkbenchTemplate } from '../../templates/templateChoice';
import { summaryScopeChangeImpact } from '../model/artifacts';
import type { SummaryWorkbenchController } from '../model/SummaryWorkbenchController';
import {
  canSelectParticipants,
  chatCandidatesToScope,
  removeScopeContext,
  replaceSelectedChannels,
  replaceSelectedDocuments,
  retainValidParticipants,
  sameSummaryWorkbenchScope,
} from '../model/scope';
import type { ContextKind, SummaryWorkbenchScope } from '../protocol/records';
import type { ParticipantCandidates } from './ParticipantCandidates';
import type { ReferencedSummary } from './ReferencedSummary';

interface Host {
  readonly controller: SummaryWorkbenchController;
  readonly reference: ReferencedSummary;
  readonly candidates: ParticipantCandidates;
  readonly hasStarted: boolean;
  readonly text: string;
  setText(text: string): void;
  focusComposer(): void;
}

/** Chooses what the summary covers, and asks first when that would make a preview or a proposal void. */
export class ScopeEditor extends ProviderListener {
  /** The kind whose picker is open. */
  picker?: ContextKind;

  readonly #host: Host;
  #question?: ConfirmHandle;

  constructor(host: Host) {
    super();
    this.#host = host;
  }

  /** The composer holds just what the template wrote there. The scope says that already, so it isn't sent as well. */
  get holdsTemplateText(): boolean {
    // The comparison is exact: a single added space makes the text the user's own.
    const { template } = this.#scope;
    return template !== null && this.#host.text === template.requirement;
  }

  /**
   * Reads the model at each use and keeps no copy, so whatever must be known about the old scope
   * has to be taken before updateScope.
   */
  get #scope(): SummaryWorkbenchScope {
    return this.#host.controller.model.scope;
  }

  get #isBusy(): boolean {
    return this.#host.controller.activity !== undefined;
  }

  readonly open = (kind: ContextKind): void => {
    // This comes before the busy check, so a summary that is already referenced can be opened or
    // closed while the agent works. A picker left open is closed first.
    if (kind === 'reference' && this.#host.reference.task) {
      this.#showPicker(undefined);
      this.#host.reference.toggle();
    } else if (this.#isBusy) {
      return;
    } else if (kind === 'participant' && !canSelectParticipants(this.#scope)) {
      toast.info(t('summary.workbench.notice.selectSingleChatForParticipants'));
    } else {
      // Loading starts here but isn't waited for; the picker shows for itself that it is loading
      // or has failed.
      if (kind === 'participant') this.#host.candidates.load();
      this.#showPicker(kind);
    }
  };

  readonly close = (): void => this.#showPicker(undefined);

  #showPicker(kind: ContextKind | undefined): void {
    this.picker = kind;
    this.notifyListener();
  }

  readonly remove = (kind: ContextKind, id: string): void => {
    // A template goes together with its text in the composer, and a chat may take participants
    // with it, so neither is handed straight to #change.
    if (kind === 'template') this.chooseTemplate(undefined);
    else if (kind === 'chat') this.#changeSources(removeScopeContext(this.#scope, kind, id));
    else this.#change(removeScopeContext(this.#scope, kind, id));
  };

  readonly chooseChats = (chats: readonly ChatCandidate[]): void =>
    this.#changeSources(replaceSelectedChannels(this.#scope, chatCandidatesToScope(chats)));

  readonly chooseDocuments = (documents: readonly Pick<DocSearchItem, 'docId' | 'title'>[]): void => {
    const chosen = documents.map(({ docId, title }) => ({ documentId: docId, title: title || docId }));
    this.#changeSources(replaceSelectedDocuments(this.#scope, chosen));
  };

  #changeSources(scope: SummaryWorkbenchScope): void {
    // Counted before the change, as #scope may be the new scope by the time the callback runs.
    // With two participants before and none after, the notice appears, but not until the change
    // has been applied.
    const losesParticipants = scope.participants.length < this.#scope.participants.length;
    this.#change(scope, () => {
      if (losesParticipants) toast.info(t('summary.workbench.notice.participantsCleared'));
    });
  }

  readonly chooseParticipants = (members: readonly MemberCandidate[]): void => {
    const participants = members.map(({ uid, name }) => ({ userId: uid, userName: name || uid }));
    this.#change({ ...this.#scope, participants });
  };

  readonly chooseTimeRange = (timeRange: SummaryTimeRange | null): void => this.#change({ ...this.#scope, timeRange });

  readonly chooseReference = (task: SummaryTaskReference): void =>
    this.#change({ ...this.#scope, referencedTaskIds: [task.task_id] }, () => this.#host.reference.show(task));

  /** A template writes its text into the composer, so other text there is not replaced without a question. */
  readonly chooseTemplate = (template: SummaryWorkbenchTemplate | undefined): void => {
    if (this.#host.hasStarted) return;
    if (!template) {
      // Must be read before the change: once the template is null, the getter answers false and
      // the text would stay.
      const { holdsTemplateText } = this;
      this.#change({ ...this.#scope, template: null }, () => {
        if (holdsTemplateText) this.#host.setText('');
      });
      return;
    }
    const text = this.#host.text.trim();
    // The default turns undefined into an empty string, so an empty composer counts as
    // replaceable, as does the text of the present template or of the new one. With the
    // requirement "By member", exactly that text is replaced at once, while "By member, in short"
    // leads to the question.
    const isReplaceable = [undefined, this.#scope.template?.requirement, template.requirement].some(
      (written = '') => text === written.trim(),
    );
    if (isReplaceable) {
      this.#applyTemplate(template);
      return;
    }
    this.#ask({
      title: t('summary.workbench.selector.replaceTemplateTitle'),
      content: t('summary.workbench.selector.replaceTemplateContent'),
      okText: t('summary.workbench.selector.replaceTemplateConfirm'),
      onOk: () => this.#applyTemplate(template),
    });
  };

  #applyTemplate(template: SummaryWorkbenchTemplate): void {
    // Checked again, because the conversation may have begun while the question was open.
    if (this.#host.hasStarted) return;
    this.#change({ ...this.#scope, template }, () => {
      this.#host.setText(template.requirement);
      this.#host.focusComposer();
      const kind = template.isCustom ? 'custom' : 'preset';
      Zoz.shared.track('smart_summary_template_applied', { template_type: kind, source: 'workbench' });
    });
  }

  /** People who have left the groups cannot stay, so this asks nobody. */
  removeStrangers(members: readonly MemberCandidate[]): void {
    const next = retainValidParticipants(this.#scope, members);
    // An equal number means that nobody was dropped; then the scope is left alone and no warning
    // appears.
    if (this.#isBusy || next.participants.length === this.#scope.participants.length) return;
    const { controller } = this.#host;
    // Asked before the update, since it judges the model as it stands, and the warning has to tell
    // whether a preview or proposal was lost.
    const isVoid = summaryScopeChangeImpact(controller.model) !== undefined;
    controller.updateScope(next);
    toast.warning(
      t(`summary.workbench.notice.${isVoid ? 'participantsPrunedArtifactInvalidated' : 'participantsPruned'}`),
    );
  }

  stop(): void {
    this.#question?.destroy();
  }

  #change(scope: SummaryWorkbenchScope, afterwards?: () => void): void {
    if (this.#isBusy) return;
    const before = this.#scope;
    const apply = () => {
      // Compared by identity, so any other scope object that came in while the question was open
      // stops this change. It was built from the old scope, and applying it would undo the newer
      // one.
      if (this.#scope !== before) {
        toast.info(t('summary.workbench.scopeChange.changedWhileConfirming'));
        return;
      }
      this.#host.controller.updateScope(scope);
      this.close();
      afterwards?.();
    };

    const impact = summaryScopeChangeImpact(this.#host.controller.model);
    // An equal scope puts nothing at stake, so it needs no question. The callback still runs:
    // choosing the summary that is already referenced opens it beside the conversation again.
    if (!impact || sameSummaryWorkbenchScope(scope, before)) {
      apply();
      return;
    }
    const content = impact === 'preview' ? 'content' : 'proposalContent';
    this.#ask({
      title: t('summary.workbench.scopeChange.title'),
      content: t(`summary.workbench.scopeChange.${content}`),
      okText: t('summary.workbench.scopeChange.confirm'),
      onOk: apply,
    });
  }

  #ask(question: Parameters<typeof vzConfirm>[0]): void {
    // The earlier question goes first, so two changes don't wait for an answer at once.
    this.#question?.destroy();
    this.#question = vzConfirm(question);
  }
}

/*
 * Holds the state of one open connector form and carries out its work, from filling in to saving
 * and publishing. Construction builds the draft and puts back input kept earlier, mounting starts
 * the listening and loading, and keep stores the input when the form is left. Later changes pass
 * through #set, which informs the listeners. Requests take the signal of the current visit before
 * they wait and drop their effects on the form once it is aborted. A save checks the draft first,
 * then #send uploads the icon, stores or requests a review, and may publish.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { CHOICE } from '@/framework/leaving/kept/keptDrafts';
import type { Loss, UnfinishedWork } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { failureText } from '../../client/marketFailure';
import { getCurrentSpaceId } from '../../client/marketRequest';
import { createReviewRequest, publishPlugin } from '../../client/reviewApi';
import { keepChangelog, publishSaved, submittedText } from '../../parts/ListingActions';
import type { SaveOutcome } from '../../parts/saveOutcome';
import { offersPublication, unlists } from '../../rules/publication';
import { proposedVersion, versionErrorKey } from '../../rules/versions';
import {
  buildConnectorReviewContent,
  createMcp,
  listConnectorCategories,
  probeMcpTools,
  updateMcp,
  uploadMcpIcon,
} from '../connectorApi';
import type { McpDetail } from '../records';
import {
  type ConnectorDraft,
  draftOf,
  findProblem,
  MAXLEN,
  type Problem,
  planImport,
  STEPS,
  type Step,
  takeProbedTools,
  toInput,
  toProbeRequest,
  withoutConnection,
} from './connectorDraft';
import { sharedSecretKeys } from './kvEntries';
import { PastedConfiguration } from './PastedConfiguration';
import { PickedIcon } from './PickedIcon';

export type FormMode = 'create' | 'edit' | 'review';

/**
 * Gathered in one object so that the constructor can be given another set of calls.
 */
const FORM_API = {
  listConnectorCategories,
  probeMcpTools,
  uploadMcpIcon,
  createMcp,
  updateMcp,
  buildConnectorReviewContent,
  createReviewRequest,
  publishPlugin,
};

const SAVE_FAILED = {
  create: 'mcp.create.failed',
  edit: 'mcp.edit.failed',
  review: 'skillMarket.review.submitFailed',
} as const;

interface KeptForm {
  draft: ReturnType<typeof withoutConnection>;
  version: string;
  changelog: string;
}

/** One opening of the connector form: what is filled in, the way through its steps, and the save at their end. */
export class ConnectorFormVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.form';
  /**
   * Fixed for the life of the form. After a first save it is still 'create', and #stored is what
   * turns the next save into an update.
   */
  readonly mode: FormMode;
  /** The connector as it was when the form opened. */
  readonly editing: McpDetail | undefined;
  /**
   * Starts as the same object as #storedDraft, so a change must put a new object here and not
   * write into this one.
   */
  draft: ConnectorDraft;
  version: string;
  changelog = '';
  readonly icon = new PickedIcon();
  readonly pasted = new PastedConfiguration();
  entryMode: 'manual' | 'json' = 'manual';
  step: Step = 'basics';
  isAdvancedOpen: boolean;
  categories: readonly string[] = [];
  isProbing = false;
  saving: 'none' | 'save' | 'publish' = 'none';

  readonly #api: typeof FORM_API;
  /** What the service holds, also after a save whose publication failed. */
  #stored: Pick<McpDetail, 'id' | 'listingState' | 'visibility'> | undefined;
  /** The same as the form shows it. */
  #storedDraft: ConnectorDraft;
  /**
   * Kept by mode and id, so editing and reviewing one connector don't mix. New connectors have no
   * id and share the key connector:create:undefined.
   */
  readonly #kept: KeptInput<KeptForm>;
  /** The last new version that went to the reviewers, who may turn it down, and the one that was listed then. */
  readonly #submitted: KeptInput<KeptForm & { listed?: string }>;
  /**
   * What isUnfinished compares with. It is set after a submitted version is restored but before
   * kept input is, so only the latter counts as unfinished work.
   */
  #untouched: Pick<KeptForm, 'changelog'> & { draft: ConnectorDraft };
  /** Ends with a change of space and with the form: what began before must not write any more. */
  #visit = new AbortController();
  #stopListening: (() => void) | undefined;

  constructor(editing?: McpDetail, reviewMode = false, api = FORM_API) {
    super();
    this.#api = api;
    this.editing = editing;
    this.#stored = editing;
    // Review needs a connector: without one the mode is 'create', even when reviewMode is true.
    this.mode = !editing ? 'create' : reviewMode ? 'review' : 'edit';
    this.#storedDraft = draftOf(editing);
    this.draft = this.#storedDraft;
    this.version = proposedVersion(editing?.version);
    this.isAdvancedOpen = this.draft.envRows.length + this.draft.headerRows.length > 0;
    this.#submitted = new KeptInput(`${CHOICE}submitted:${editing?.id}`);
    const submitted = this.mode === 'review' ? this.#submitted.read() : undefined;
    // Once another version is listed than at the time of the request, the old proposal no longer
    // fits and is left aside.
    if (submitted && submitted.listed === editing?.version) this.#restore(submitted);
    this.#untouched = { draft: this.draft, changelog: this.changelog };
    this.#kept = new KeptInput(`connector:${this.mode}:${editing?.id}`);
    const kept = this.#kept.read();
    if (kept) this.#restore(kept);
    // Both parts have listeners of their own, so their changes are passed on to those of the form.
    for (const part of [this.icon, this.pasted]) part.addListener(() => this.notifyListener());
  }

  /**
   * Kept input is forgotten only now, so a view model that is built but not mounted doesn't use it
   * up. The new controller is needed because unmounting aborts the previous one.
   */
  override didMount(): void {
    this.#kept.forget();
    this.#visit = new AbortController();
    this.#stopListening = subscribeSpaceEntered(() => {
      this.#visit.abort();
      this.#visit = new AbortController();
      // Reset here because an aborted save or probe returns without touching its flag.
      this.#set({ saving: 'none', isProbing: false });
    });
    void this.loadCategories();
  }

  override didUnMount(): void {
    this.#visit.abort();
    this.#stopListening?.();
    this.icon.drop();
  }

  /** Without them nothing could be saved, so the field asks again when a first attempt failed. */
  async loadCategories(): Promise<void> {
    // Taken before the wait: read afterwards, it could already belong to the next visit and would
    // not be aborted.
    const { signal } = this.#visit;
    const names = await this.#api.listConnectorCategories().catch(() => undefined);
    if (!names || signal.aborted) return;
    this.#set({ categories: names });
    if (this.mode !== 'create' || this.draft.category) return;
    // Asked before the edit, which itself changes the draft. If nothing was filled in yet, the
    // preset category joins the baseline and the form still counts as untouched.
    const isUntouched = !this.isUnfinished();
    this.edit({ category: names[0] ?? '' });
    if (isUntouched) this.#untouched = { ...this.#untouched, draft: this.draft };
  }

  get categoryNames(): readonly string[] {
    const { category } = this.draft;
    // With 'Data' in the draft and only 'Web' in the list, the answer is 'Data', 'Web'.
    return category && !this.categories.includes(category) ? [category, ...this.categories] : this.categories;
  }

  isUnfinished(): boolean {
    const { draft, changelog } = this;
    // Compared by content, so typing something and taking it back leaves the form untouched.
    const isChanged = JSON.stringify({ draft, changelog }) !== JSON.stringify(this.#untouched);
    return isChanged || this.icon.address !== '' || this.pasted.text !== '';
  }

  /**
   * A form also closes once it is sent. A new connector that is stored lies among the user's own, and a later form must
   * neither repeat nor replace it.
   */
  keep(loss: Loss): void {
    if (loss === 'view' || (this.#stored && !this.editing)) return;
    this.#kept.keep(this.#filledIn);
  }

  get #filledIn(): KeptForm {
    const { version, changelog } = this;
    return { draft: withoutConnection(this.draft, this.#storedDraft), version, changelog };
  }

  /** What had to be left out is seen to be missing. */
  #restore({ draft, version, changelog }: KeptForm): void {
    // Even an empty list of rows opens the advanced part, since only a missing one yields false.
    const isAdvancedOpen = this.isAdvancedOpen || Boolean(draft.envRows ?? draft.headerRows);
    Object.assign(this, { draft: { ...this.draft, ...draft }, version, changelog, isAdvancedOpen });
  }

  // What is filled in

  readonly setDraft = (draft: ConnectorDraft): void => this.#set({ draft });

  edit(change: Partial<ConnectorDraft>): void {
    this.setDraft({ ...this.draft, ...change });
  }

  readonly setVersion = (version: string): void => this.#set({ version });

  readonly setChangelog = (changelog: string): void => this.#set({ changelog });

  get iconAddress(): string {
    return this.icon.address || this.draft.icon;
  }

  readonly removeIcon = (): void => {
    // A picked icon goes before the draft's address, so clearing the address alone would leave it
    // on show.
    this.icon.drop();
    this.edit({ icon: '' });
  };

  readonly applyImport = (): void => {
    const { patch, count } = planImport(this.draft, this.pasted.result?.fields ?? {});
    if (count === 0) return;
    this.edit(patch);
    const isAdvancedOpen = this.isAdvancedOpen || Boolean(patch.envRows ?? patch.headerRows);
    this.#set({ isAdvancedOpen, entryMode: 'manual', step: 'basics' });
    toast.success(t('mcp.create.import.applied', { values: { count } }));
    Zoz.shared.track('market_manual_publish_json_imported', { market_type: 'mcp' });
  };

  /** Takes over the tools that the server offers. */
  readonly probe = async (): Promise<void> => {
    if (this.isProbing) return;
    const { signal } = this.#visit;
    const complain = beginDeed('mcp.create.probeFailed');
    this.#set({ isProbing: true });
    // A rejection becomes a value, so that failure and success pass the same check of the signal
    // and both end the probing.
    const reply = await this.#api.probeMcpTools(toProbeRequest(this.draft)).catch((failure: unknown) => ({ failure }));
    if (signal.aborted) return;
    this.#set({ isProbing: false });
    if ('failure' in reply) return complain(failureText(reply.failure, ''));
    if (!reply.ok) return complain(probeErrorText(reply.error?.code));
    const { tools, cut } = takeProbedTools(reply.tools);
    this.edit({ tools });
    toast.success(t('mcp.create.probeSuccess', { values: { count: tools.length } }));
    if (cut > 0) toast.info(t('mcp.create.probeTruncated', { values: { count: cut, max: MAXLEN.text } }));
  };

  // The way through the steps

  readonly setEntryMode = (entryMode: 'manual' | 'json'): void => this.#set({ entryMode });

  readonly showStep = (step: Step): void => this.#set({ step });

  readonly next = (): void => {
    const complain = beginDeed('mcp.create.failed');
    // Only the name holds the user back here; other problems wait until the save.
    if (this.step === 'basics' && !this.draft.name.trim()) complain(t('mcp.create.nameRequired'), { tone: 'warning' });
    else this.#moveBy(1);
  };

  readonly previous = (): void => this.#moveBy(-1);

  #moveBy(distance: number): void {
    // Before the first or after the last step the lookup finds nothing and the current step stays.
    // From index 0, going back reads index -1.
    this.showStep(STEPS[STEPS.indexOf(this.step) + distance] ?? this.step);
  }

  readonly toggleAdvanced = (): void => this.#set({ isAdvancedOpen: !this.isAdvancedOpen });

  // Saving

  get isSaving(): boolean {
    return this.saving !== 'none';
  }

  get offersPublication(): boolean {
    return offersPublication(this.#stored, this.draft.visibility);
  }

  get mayPublish(): boolean {
    return this.draft.visibility !== 'space' || this.changelog.trim() !== '';
  }

  get unlists(): boolean {
    return unlists(this.#stored, this.draft.visibility);
  }

  get versionError(): string | undefined {
    const key = versionErrorKey(this.editing?.version, this.version);
    return key && t(key);
  }

  get sharedSecrets(): string[] {
    // Rows of both kinds are looked at whatever the transport, since the draft keeps both.
    return sharedSecretKeys([...this.draft.headerRows, ...this.draft.envRows]);
  }

  get #problem(): Problem | undefined {
    const isReview = this.mode === 'review';
    const problem = findProblem(this.draft, isReview);
    // Problems of the draft come first. A review then also needs a version and a changelog that
    // are more than blanks.
    if (problem || !isReview || (this.version.trim() && this.changelog.trim())) return problem;
    return { text: t('skillMarket.review.versionAndChangelogRequired'), step: 'docs' };
  }

  async save(publishes: boolean): Promise<SaveOutcome> {
    // Handed to #send, which marks it as stored along the way. When a later step throws, the
    // caller thus still learns that the connector was stored, only without a notice.
    const outcome: SaveOutcome = { isStored: false };
    if (this.isSaving) return outcome;
    const complain = beginDeed('mcp.create.failed');
    const problem = this.#problem;
    if (problem) {
      complain(problem.text, { tone: 'warning' });
      this.showStep(problem.step);
      return outcome;
    }
    const { signal } = this.#visit;
    this.#set({ saving: publishes ? 'publish' : 'save' });
    try {
      outcome.notice = await this.#send(publishes, signal, outcome);
    } catch (failure) {
      if (!signal.aborted) complain(failureText(failure, t(SAVE_FAILED[this.mode])));
    }
    // The flag is left alone after an abort: the change of space has reset it, and a newer save
    // may have set it since.
    if (signal.aborted) return { isStored: false };
    this.#set({ saving: 'none' });
    return outcome;
  }

  /** Answers the notice. All requests of one save name the space in which it began. */
  async #send(publishes: boolean, signal: AbortSignal, outcome: SaveOutcome): Promise<string> {
    const scope = { spaceId: getCurrentSpaceId() };
    const [version, changelog] = [this.version.trim(), this.changelog.trim()];
    // The draft is read before the upload is awaited, so what is typed meanwhile doesn't get into
    // this save.
    const input = toInput(this.draft, await this.icon.store(this.#api.uploadMcpIcon, scope, signal));
    signal.throwIfAborted();

    if (this.mode === 'review') {
      const pluginId = this.#stored?.id ?? '';
      const content = await this.#api.buildConnectorReviewContent(pluginId, input, scope);
      signal.throwIfAborted();
      const request = await this.#api.createReviewRequest({ pluginId, version, changelog, ...content }, scope);
      // Kept only after the request has succeeded, together with the listed version that the
      // constructor compares.
      this.#submitted.keep({ ...this.#filledIn, listed: this.editing?.version });
      return submittedText(request);
    }

    // #stored is set before the signal is looked at again. Otherwise another save after an abort
    // would create the connector a second time.
    if (this.#stored) {
      this.#stored = await this.#api.updateMcp(this.#stored.id, input, scope);
    } else {
      const { id } = await this.#api.createMcp(input, scope);
      // Only the id is taken from the answer; visibility and state are filled in here, 'private'
      // when the input names none.
      this.#stored = { id, visibility: input.visibility ?? 'private', listingState: 'draft' };
    }
    outcome.isStored = true;
    // The icon now has an address, so the picked file is dropped and the next save uploads nothing
    // again.
    if (input.icon) {
      this.icon.drop();
      this.edit({ icon: input.icon });
    }
    this.#storedDraft = this.draft;
    // The connector is stored by now, but after a change of space nothing may be published any
    // more.
    signal.throwIfAborted();
    const isForSpace = this.draft.visibility === 'space';
    const publication = { pluginId: this.#stored.id, changelog: isForSpace ? changelog : undefined };
    keepChangelog(publication);
    if (!publishes) return t(this.mode === 'edit' ? 'mcp.edit.success' : 'mcp.create.success');
    return publishSaved(publication, scope, this.#api.publishPlugin);
  }

  #set(change: Partial<ConnectorFormVM>): void {
    // Several fields change with a single notice to the listeners. Getters such as isSaving must
    // not be passed, though the type allows it: assigning to them throws.
    Object.assign(this, change);
    this.notifyListener();
  }
}

/** A newer service may know further codes. */
function probeErrorText(code = ''): string {
  const fallback = t('mcp.create.probeFailed');
  // An unknown code falls back to the general text through defaultValue, and an empty one isn't
  // looked up at all.
  return code ? t(`mcp.create.probeError.${code}`, { defaultValue: fallback }) : fallback;
}

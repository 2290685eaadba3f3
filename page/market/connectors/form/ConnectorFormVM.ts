import { KeptInput } from '@/conversation/drafts/KeptInput';
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import type { Loss, UnfinishedWork } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { failureText } from '../../client/marketFailure';
import { getCurrentSpaceId, type RequestScope } from '../../client/marketRequest';
import { createReviewRequest, publishPlugin } from '../../client/reviewApi';
import { publishedText } from '../../parts/ListingActions';
import type { SaveOutcome } from '../../parts/saveOutcome';
import { offersPublication } from '../../rules/publication';
import { versionErrorKey } from '../../rules/versions';
import { proposedVersion } from '../../submission/proposedVersion';
import {
  buildConnectorReviewContent,
  createMcp,
  ICON_MAX_BYTES,
  listConnectorCategories,
  probeMcpTools,
  updateMcp,
  uploadMcpIcon,
} from '../connectorApi';
import { type ImportResult, parseImportJSON } from '../importParser';
import type { McpDetail } from '../records';
import {
  type ConnectorDraft,
  draftOf,
  findProblem,
  MAXLEN,
  planImport,
  STEPS,
  type Step,
  takeProbedTools,
  toInput,
  toProbeRequest,
  withoutConnection,
} from './connectorDraft';
import { sharedSecretKeys } from './kvEntries';

export type FormMode = 'create' | 'edit' | 'review';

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

const NOTHING: SaveOutcome = { isStored: false };

/** One opening of the connector form. */
export class ConnectorFormVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.form';
  readonly mode: FormMode;
  /** The connector as it was when the form opened. */
  readonly editing: McpDetail | undefined;
  draft: ConnectorDraft;
  step: Step = 'basics';
  categories: readonly string[] = [];
  entryMode: 'manual' | 'json' = 'manual';
  importText = '';
  isAdvancedOpen: boolean;
  isProbing = false;
  saving: 'none' | 'save' | 'publish' = 'none';
  version: string;
  changelog = '';
  /** A picked picture, which is uploaded with the next save. */
  picture?: { file: File; preview: string };

  readonly #api: typeof FORM_API;
  readonly #kept: KeptInput<{ draft: ReturnType<typeof withoutConnection>; version: string; changelog: string }>;
  /** What the service holds, also after a save whose publication failed. */
  #stored?: Pick<McpDetail, 'id' | 'version' | 'listingState' | 'visibility'>;
  #isIconRemoved = false;
  #untouched: ConnectorDraft;
  /** Another one after a change of space and once the form has gone: what began before must not write any more. */
  #context = Symbol();
  #stopListening: (() => void) | undefined;

  constructor(editing?: McpDetail, reviewMode = false, api = FORM_API) {
    super();
    this.#api = api;
    this.editing = editing;
    this.#stored = editing;
    this.mode = !editing ? 'create' : reviewMode ? 'review' : 'edit';
    this.draft = draftOf(editing);
    this.#untouched = this.draft;
    this.version = proposedVersion(editing?.version);
    this.#kept = new KeptInput(`connector:${this.mode}:${editing?.id}`);
    const kept = this.#kept.read();
    if (kept) Object.assign(this, kept, { draft: { ...this.draft, ...kept.draft } });
    this.isAdvancedOpen = this.draft.envRows.length + this.draft.headerRows.length > 0;
  }

  override didMount(): void {
    this.#kept.forget();
    this.#stopListening = subscribeSpaceEntered(() => {
      this.#context = Symbol();
      this.#set({ saving: 'none', isProbing: false });
    });
    void this.loadCategories();
  }

  override didUnMount(): void {
    this.#context = Symbol();
    this.#stopListening?.();
    this.#dropPicture();
  }

  /** Without them nothing could be saved, so the field asks again when a first attempt failed. */
  async loadCategories(): Promise<void> {
    const isCurrent = this.#captureContext();
    const names = await this.#api.listConnectorCategories().catch(() => undefined);
    if (!names || !isCurrent()) return;
    this.#set({ categories: names });
    if (this.mode !== 'create' || this.draft.category) return;
    const isUntouched = !this.isUnfinished();
    this.edit({ category: names[0] ?? '' });
    if (isUntouched) this.#untouched = this.draft;
  }

  isUnfinished(): boolean {
    const hasText = this.changelog !== '' || this.importText !== '';
    return this.draft !== this.#untouched || this.picture !== undefined || hasText;
  }

  /** A form also closes once it is sent. */
  keep(loss: Loss): void {
    const { version, changelog } = this;
    if (loss !== 'view') this.#kept.keep({ draft: withoutConnection(this.draft), version, changelog });
  }

  get categoryNames(): readonly string[] {
    const { category } = this.draft;
    return category && !this.categories.includes(category) ? [category, ...this.categories] : this.categories;
  }

  edit(change: Partial<ConnectorDraft>): void {
    this.#set({ draft: { ...this.draft, ...change } });
  }

  readonly setDraft = (draft: ConnectorDraft): void => this.#set({ draft });

  // The way through the steps

  showStep(step: Step): void {
    this.#set({ step });
  }

  readonly next = (): void => {
    const complain = beginDeed('mcp.create.failed');
    if (this.step === 'basics' && !this.draft.name.trim()) complain(t('mcp.create.nameRequired'), { tone: 'warning' });
    else this.#moveBy(1);
  };

  readonly previous = (): void => this.#moveBy(-1);

  #moveBy(distance: number): void {
    this.#set({ step: STEPS[STEPS.indexOf(this.step) + distance] ?? this.step });
  }

  readonly toggleAdvanced = (): void => this.#set({ isAdvancedOpen: !this.isAdvancedOpen });

  readonly setVersion = (version: string): void => this.#set({ version });

  readonly setChangelog = (changelog: string): void => this.#set({ changelog });

  // The icon

  get iconAddress(): string {
    return this.picture?.preview ?? this.draft.icon;
  }

  readonly pickIcon = (file: File): void => {
    const complain = beginDeed('mcp.create.iconUploadFailed');
    if (!file.type.startsWith('image/')) complain(t('mcp.create.iconTypeError'));
    else if (file.size > ICON_MAX_BYTES) complain(t('mcp.create.iconSizeError'));
    else {
      this.#dropPicture();
      this.#isIconRemoved = false;
      this.#set({ picture: { file, preview: URL.createObjectURL(file) } });
    }
  };

  readonly removeIcon = (): void => {
    this.#dropPicture();
    this.#isIconRemoved = true;
    this.edit({ icon: '' });
  };

  #dropPicture(): void {
    if (this.picture) URL.revokeObjectURL(this.picture.preview);
    this.picture = undefined;
  }

  // A pasted configuration

  readonly setEntryMode = (entryMode: 'manual' | 'json'): void => this.#set({ entryMode });

  readonly setImportText = (importText: string): void => this.#set({ importText });

  get importResult(): ImportResult | undefined {
    return this.importText.trim() ? parseImportJSON(this.importText) : undefined;
  }

  readonly formatImport = (): void => {
    const complain = beginDeed('mcp.create.import.formatFailed');
    try {
      this.#set({ importText: JSON.stringify(JSON.parse(this.importText), undefined, 2) });
    } catch {
      complain();
    }
  };

  readonly applyImport = (): void => {
    const { patch, count } = planImport(this.draft, this.importResult?.fields ?? {});
    if (count === 0) return;
    this.edit(patch);
    const isAdvancedOpen = this.isAdvancedOpen || Boolean(patch.envRows ?? patch.headerRows);
    this.#set({ isAdvancedOpen, entryMode: 'manual', step: 'basics' });
    toast.success(t('mcp.create.import.applied', { values: { count } }));
    Zoz.shared.track('market_manual_publish_json_imported', { market_type: 'mcp' });
  };

  // The tools that the server offers

  readonly probe = async (): Promise<void> => {
    if (this.isProbing) return;
    const isCurrent = this.#captureContext();
    const complain = beginDeed('mcp.create.probeFailed');
    this.#set({ isProbing: true });
    const reply = await this.#api.probeMcpTools(toProbeRequest(this.draft)).catch((failure: unknown) => ({ failure }));
    if (!isCurrent()) return;
    this.#set({ isProbing: false });
    if ('failure' in reply) return complain(failureText(reply.failure, ''));
    if (!reply.ok) return complain(probeErrorText(reply.error?.code));
    const { tools, cut } = takeProbedTools(reply.tools);
    this.edit({ tools });
    toast.success(t('mcp.create.probeSuccess', { values: { count: tools.length } }));
    if (cut > 0) toast.info(t('mcp.create.probeTruncated', { values: { count: cut, max: MAXLEN.text } }));
  };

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

  /** Another audience takes a listed connector off the market until it is published again. */
  get unlists(): boolean {
    return this.#stored?.listingState === 'published' && this.offersPublication;
  }

  get versionError(): string | undefined {
    const key = this.mode === 'review' ? versionErrorKey(this.#stored?.version, this.version) : undefined;
    return key && t(key);
  }

  get sharedSecrets(): string[] {
    return sharedSecretKeys([...this.draft.headerRows, ...this.draft.envRows]);
  }

  /** All requests of one save name the space in which it began. */
  async save(publishes: boolean): Promise<SaveOutcome> {
    if (this.isSaving) return NOTHING;
    const complain = beginDeed('mcp.create.failed');
    const lacksVersion = this.mode === 'review' && !(this.version.trim() && this.changelog.trim());
    const problem =
      findProblem(this.draft, this.mode === 'review') ??
      (lacksVersion
        ? ({ text: t('skillMarket.review.versionAndChangelogRequired'), step: 'docs' } as const)
        : undefined);
    if (problem) {
      complain(problem.text, { tone: 'warning' });
      this.showStep(problem.step);
      return NOTHING;
    }

    const isCurrent = this.#captureContext();
    const scope = { spaceId: getCurrentSpaceId() };
    this.#set({ saving: publishes ? 'publish' : 'save' });
    const outcome = await this.#store(publishes, scope, isCurrent, complain);
    if (!isCurrent()) return NOTHING;
    this.#set({ saving: 'none' });
    return outcome;
  }

  async #store(
    publishes: boolean,
    scope: RequestScope,
    isCurrent: () => boolean,
    complain: Complain,
  ): Promise<SaveOutcome> {
    const icon = await this.#uploadIcon(scope, isCurrent);
    if (!isCurrent()) return NOTHING;
    const input = toInput(this.draft, icon);
    let isStored = false;
    try {
      if (this.mode === 'review') {
        await this.#submit(input, scope, isCurrent);
        return { isStored: true, notice: t('skillMarket.review.submittedToast') };
      }
      if (this.#stored) {
        this.#stored = await this.#api.updateMcp(this.#stored.id, input, scope);
      } else {
        const { id } = await this.#api.createMcp(input, scope);
        this.#stored = { id, version: '', visibility: input.visibility ?? 'private', listingState: 'draft' };
      }
      isStored = true;
      if (!isCurrent()) return NOTHING;
      if (!publishes) return { isStored, notice: t(this.mode === 'edit' ? 'mcp.edit.success' : 'mcp.create.success') };
      const changelog = this.draft.visibility === 'space' ? this.changelog.trim() : undefined;
      return {
        isStored,
        notice: publishedText(await this.#api.publishPlugin({ pluginId: this.#stored.id, changelog }, scope)),
      };
    } catch (failure) {
      if (isCurrent()) complain(this.#failedText(failure, isStored));
      return { isStored };
    }
  }

  async #submit(input: ReturnType<typeof toInput>, scope: RequestScope, isCurrent: () => boolean): Promise<void> {
    const pluginId = this.#stored?.id ?? '';
    const content = await this.#api.buildConnectorReviewContent(pluginId, input, scope);
    if (!isCurrent()) return;
    const [version, changelog] = [this.version.trim(), this.changelog.trim()];
    await this.#api.createReviewRequest({ pluginId, version, changelog, ...content }, scope);
  }

  /** A picture that can't be stored doesn't hold up the rest. */
  async #uploadIcon(scope: RequestScope, isCurrent: () => boolean): Promise<string | undefined> {
    const kept = this.#isIconRemoved ? '' : undefined;
    if (!this.picture) return kept;
    const complain = beginDeed('mcp.create.iconUploadFailed');
    return this.#api.uploadMcpIcon(this.picture.file, scope).catch(() => {
      if (isCurrent()) complain(undefined, { tone: 'warning' });
      return kept;
    });
  }

  #failedText(failure: unknown, isStored: boolean): string {
    const submission = failureText(failure, t('skillMarket.review.submitFailed'));
    if (isStored) return `${submission} ${t('skillMarket.review.draftSavedHint')}`;
    if (this.mode === 'review') return submission;
    return failureText(failure, t(this.mode === 'edit' ? 'mcp.edit.failed' : 'mcp.create.failed'));
  }

  #captureContext(): () => boolean {
    const context = this.#context;
    return () => context === this.#context;
  }

  #set(change: Partial<ConnectorFormVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

/** A newer service may know further codes. */
function probeErrorText(code = ''): string {
  const fallback = t('mcp.create.probeFailed');
  return code ? t(`mcp.create.probeError.${code}`, { defaultValue: fallback }) : fallback;
}

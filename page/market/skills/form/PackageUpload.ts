import { isCanceled } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getCurrentSpaceId } from '../../client/marketRequest';
import { pollParse, triggerParse } from '../../client/skillApi';
import { messageOf } from '../../client/skillRequest';
import { initUpload, uploadFile } from '../../client/upload';
import type { ParseResult } from '../../records/skills';
import { validateZipFile } from '../../rules/packageFile';

/** A parse may be reported as done a moment before its result is there. */
const RESULT_PASSES = 60;
const RESULT_WAIT_MS = 1000;

const NOTHING = { file: undefined, progress: 0, parseTaskId: undefined, parsedName: '', parsedDescription: '' };

const UPLOAD_API = { initUpload, uploadFile, triggerParse, pollParse };

/** The form that a package is for. */
export interface PackageForm {
  /** Takes in what the package says, or answers why it doesn't fit. */
  takePackage(result: ParseResult): string | undefined;
  /** Tells why the package can't be used, and nothing any more once another one is on its way. */
  showError(text: string): void;
}

/** A package that the service has read. */
export interface ReadPackage {
  fileName: string;
  parseTaskId: string;
  parsedName: string;
  parsedDescription: string;
}

/** One place for a skill package, which the service reads before the form can be saved. */
export class PackageUpload extends ProviderListener {
  stage: 'idle' | 'uploading' | 'parsing' | 'failed' = 'idle';
  file?: File;
  /** In whole percents. */
  progress = 0;
  /** Names the package in a save. Gone as soon as another one is chosen, whatever becomes of that. */
  parseTaskId?: string;
  /** The English name in the package. */
  parsedName = '';
  parsedDescription = '';

  readonly #form: PackageForm;
  readonly #api: typeof UPLOAD_API;
  /** Another one for each package, and once the form has gone. */
  #running = new AbortController();

  constructor(form: PackageForm, api = UPLOAD_API) {
    super();
    this.#form = form;
    this.#api = api;
  }

  get isBusy(): boolean {
    return this.stage === 'uploading' || this.stage === 'parsing';
  }

  /** As it was read before the session ended. */
  restore({ fileName, ...read }: ReadPackage): void {
    this.#set({ file: new File([], fileName), ...read });
  }

  get read(): ReadPackage | undefined {
    const { file, parseTaskId, parsedName, parsedDescription } = this;
    return file && parseTaskId ? { fileName: file.name, parseTaskId, parsedName, parsedDescription } : undefined;
  }

  stop(): void {
    this.#running.abort();
  }

  readonly choose = async (file: File): Promise<void> => {
    if (this.isBusy) return;
    this.#running.abort();
    this.#running = new AbortController();
    const { signal } = this.#running;
    const problem = validateZipFile(file);
    if (problem) {
      this.#fail(problem);
      return;
    }
    this.#form.showError('');
    this.#set({ ...NOTHING, file, stage: 'uploading' });
    try {
      const { taskId, result } = await this.#read(file, signal);
      if (signal.aborted) return;
      const mismatch = result ? this.#form.takePackage(result) : t('skillMarket.upload.parseTimeout');
      if (mismatch) this.#fail(mismatch);
      else
        this.#set({
          stage: 'idle',
          parseTaskId: taskId,
          parsedName: result?.name ?? '',
          parsedDescription: result?.description ?? '',
        });
    } catch (failure) {
      if (signal.aborted || isCanceled(failure)) return;
      this.#fail(messageOf(failure, t('skillMarket.upload.uploadFailed')));
    }
  };

  async #read(file: File, signal: AbortSignal): Promise<{ taskId: string; result?: ParseResult }> {
    const scope = { spaceId: getCurrentSpaceId(), signal };
    const { uploadId, presignedUrl, headers } = await this.#api.initUpload(file.name, file.size, scope);
    signal.throwIfAborted();
    const onProgress = (progress: number) => !signal.aborted && this.#set({ progress });
    await this.#api.uploadFile(presignedUrl, file, { headers, onProgress, signal });
    signal.throwIfAborted();
    this.#set({ stage: 'parsing' });
    const taskId = await this.#api.triggerParse(uploadId, scope);
    for (let pass = 0; pass < RESULT_PASSES; pass++) {
      const { result } = await this.#api.pollParse(taskId, scope);
      signal.throwIfAborted();
      if (result) return { taskId, result };
      await new Promise((resolve) => setTimeout(resolve, RESULT_WAIT_MS));
    }
    return { taskId };
  }

  /** An earlier package must not go out in the place of the one that failed. */
  #fail(reason: string): void {
    this.#set({ ...NOTHING, stage: 'failed' });
    this.#form.showError(reason);
  }

  #set(change: Partial<PackageUpload>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

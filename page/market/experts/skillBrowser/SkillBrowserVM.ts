/*
 * Loads a skill's files when mounted and keeps what the browser view shows. `load` runs
 * `#readFiles` through `LatestAnswer`, then `#set` stores the outcome and notifies the listener.
 * Previews are made on demand and kept by path.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getSkillMd } from '../../client/skillApi';
import { fetchSkillPackage } from '../expertApi';
import type { ExpertSkill } from '../records';
import { readmeAsFile, readSkillPackage, type SkillFile, type SkillFilePreview } from './skillFiles';

const API = { fetchSkillPackage, getSkillMd };

/** The files of one opened skill, each unpacked when it is first looked at. */
export class SkillBrowserVM extends ProviderListener {
  status: 'loading' | 'failed' | 'ready' = 'loading';
  files: readonly SkillFile[] = [];
  /** The path of the file that shows. */
  selected = '';

  readonly #skill: ExpertSkill;
  readonly #api: typeof API;
  readonly #latest = new LatestAnswer();
  readonly #previews = new Map<string, SkillFilePreview>();
  #download = new AbortController();

  constructor(skill: ExpertSkill, api = API) {
    super();
    this.#skill = skill;
    this.#api = api;
  }

  override didMount(): void {
    this.load();
  }

  /**
   * The answer is dropped before the abort, so that a rejection caused by the abort is no longer
   * awaited as a failure.
   */
  override didUnMount(): void {
    this.#latest.drop();
    this.#download.abort();
  }

  /**
   * Repeats a failed load, but leaves a running or finished one alone.
   */
  override renew(): void {
    if (this.status === 'failed') this.load();
  }

  readonly load = (): void => {
    // An aborted controller stays aborted, so each load needs its own.
    this.#download = new AbortController();
    this.#set({ status: 'loading' });
    void this.#latest.run(
      () => this.#readFiles(),
      (files) => this.#set({ status: 'ready', files, selected: files[0]?.path ?? '' }),
      () => this.#set({ status: 'failed' }),
    );
  };

  readonly select = (selected: string): void => this.#set({ selected });

  /**
   * Keeps notices as well as text, so a damaged or too large file isn't unpacked again on the next
   * render. Without files `selected` is '' and the result is undefined.
   */
  get preview(): SkillFilePreview | undefined {
    const known = this.#previews.get(this.selected);
    const preview = known ?? this.files.find(({ path }) => path === this.selected)?.preview();
    if (preview) this.#previews.set(this.selected, preview);
    return preview;
  }

  async #readFiles(): Promise<SkillFile[]> {
    const { pluginId, canDownload } = this.#skill;
    const { signal } = this.#download;
    // With nothing beside the SKILL.md there is no package to fetch, so its text becomes a list of
    // one.
    if (!canDownload) return [readmeAsFile(await this.#api.getSkillMd(pluginId, { signal }))];
    return readSkillPackage(await this.#api.fetchSkillPackage(pluginId, signal));
  }

  /**
   * Assigns all fields before the one notification, so the view doesn't meet 'ready' with the old
   * files.
   */
  #set(change: Partial<Pick<SkillBrowserVM, 'status' | 'files' | 'selected'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

/*
 * Loads what the detail dialog shows and keeps it as state for the components. didMount counts the
 * view and calls load, which asks for the record and the SKILL.md side by side, and for the
 * versions only while their tab is open. Each kind of answer passes through a LatestAnswer of its
 * own into #set, which notifies the listener; didUnMount drops what is still under way.
 * introductionOf joins the record and the SKILL.md into the rows and the text of the introduction.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getSkill, getSkillMd, listVersions, trackSkillView } from '../../client/skillApi';
import { messageOf, SkillMarketApiError } from '../../client/skillRequest';
import type { Skill, SkillVersion } from '../../records/skills';
import { type FrontmatterRow, parseFrontmatter } from '../../rules/frontmatter';

export type DetailTab = 'intro' | 'versions';

type Loaded<Value> = { status: 'loading' } | { status: 'failed' } | { status: 'ready'; value: Value };

/**
 * The default for the constructor and, through typeof, the shape that a substitute must have.
 */
const PAGE_API = { getSkill, getSkillMd, listVersions, trackSkillView };

/** One opened skill: its record, its SKILL.md and its versions, which load and fail apart. */
export class SkillDetailVM extends ProviderListener {
  /** While it loads again the earlier record stays. */
  skill?: Skill;
  isLoading = true;
  error = '';
  tab: DetailTab = 'intro';
  /** Nothing for a skill without a SKILL.md of its own. */
  readme: Loaded<string | undefined> = { status: 'loading' };
  versions: Loaded<readonly SkillVersion[]> = { status: 'loading' };

  readonly #skillId: string;
  readonly #api: typeof PAGE_API;
  readonly #latestSkill = new LatestAnswer();
  readonly #latestReadme = new LatestAnswer();
  readonly #latestVersions = new LatestAnswer();

  constructor(skillId: string, api = PAGE_API) {
    super();
    this.#skillId = skillId;
    this.#api = api;
  }

  override didMount(): void {
    // Only a count: nobody needs to know that it failed.
    this.#api.trackSkillView(this.#skillId).catch(() => {});
    this.load();
  }

  override didUnMount(): void {
    for (const latest of [this.#latestSkill, this.#latestReadme, this.#latestVersions]) latest.drop();
  }

  /** Reads all that shows, also after the skill was changed. */
  load(): void {
    this.#set({ isLoading: true, error: '' });
    this.#loadSkill();
    this.loadReadme();
    // On the other tab the versions can wait, because showTab reads them anew whenever their tab
    // is opened.
    if (this.tab === 'versions') this.loadVersions();
  }

  /**
   * Refreshes quietly: unlike load it leaves isLoading alone, so the record stays on screen while
   * a new one is fetched. Parts that failed get another try, and parts that are ready are not read
   * again.
   */
  override renew(): void {
    this.#loadSkill();
    if (this.readme.status === 'failed') this.loadReadme();
    if (this.versions.status === 'failed') this.loadVersions();
  }

  #loadSkill(): void {
    void this.#latestSkill.run(
      () => this.#api.getSkill(this.#skillId),
      (skill) => this.#set({ skill, isLoading: false, error: '' }),
      (failure) => {
        // load has set isLoading, so its failure is shown. After a renew a 500 is ignored and the
        // earlier record stays, but a 404 is shown even then, because the skill is gone.
        if (this.isLoading || isMissing(failure)) this.#set({ error: detailErrorText(failure), isLoading: false });
      },
    );
  }

  /**
   * An arrow property, like loadVersions and showTab: components pass these on as bare handlers,
   * and a plain method would lose its this.
   */
  readonly loadReadme = (): void => {
    this.#set({ readme: { status: 'loading' } });
    void this.#latestReadme.run(
      () => this.#api.getSkillMd(this.#skillId),
      (value) => this.#set({ readme: { status: 'ready', value } }),
      (failure) =>
        this.#set({ readme: isMissing(failure) ? { status: 'ready', value: undefined } : { status: 'failed' } }),
    );
  };

  readonly loadVersions = (): void => {
    this.#set({ versions: { status: 'loading' } });
    void this.#latestVersions.run(
      () => this.#api.listVersions(this.#skillId),
      (value) => this.#set({ versions: { status: 'ready', value } }),
      () => this.#set({ versions: { status: 'failed' } }),
    );
  };

  readonly showTab = (tab: DetailTab): void => {
    // Choosing the open tab again must not read the versions once more.
    if (tab === this.tab) return;
    this.#set({ tab });
    if (tab === 'versions') this.loadVersions();
  };

  #set(change: Partial<Pick<SkillDetailVM, 'skill' | 'isLoading' | 'error' | 'tab' | 'readme' | 'versions'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

const isMissing = (failure: unknown) => failure instanceof SkillMarketApiError && failure.status === 404;

function detailErrorText(failure: unknown): string {
  if (isMissing(failure)) return t('skillMarket.detail.notFound');
  return messageOf(failure, t('skillMarket.common.loadFailed'));
}

/** The SKILL.md to show. The record's own copy stands in for a missing one, and its fields for a missing head. */
export function introductionOf(skill: Skill, readme: string | undefined): { rows: FrontmatterRow[]; body: string } {
  // Only a missing SKILL.md gives way to the record's copy; an empty one stands, as ?? lets it
  // through. With no SKILL.md and the copy 'Old', which has no head, the rows come from the record
  // and the body is 'Old'.
  const { rows, body } = parseFrontmatter(readme ?? skill.readmeContent);
  return { rows: rows.length > 0 ? rows : fallbackFrontmatterRows(skill), body: body.trim() };
}

function fallbackFrontmatterRows({ name, description, version, tags }: Skill): FrontmatterRow[] {
  const rows: FrontmatterRow[] = [
    ['name', name],
    ['description', description],
    ['version', version],
  ];
  return tags.length > 0 ? [...rows, ['tags', tags.join(', ')]] : rows;
}

/*
 * Holds the tags of one skill, the text being typed and the suggestions for it. A change of text
 * or tags leads to `#searchSoon`, which ends the search before and either clears the list or asks
 * again after a pause; what is found arrives through `#suggest`. Typed and suggested tags enter
 * through `commit`, which checks them first.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getSkillTags } from '../../client/skillApi';
import { MAX_SKILL_TAGS, tagLimitText, validateSkillTag, validateSkillTags } from '../../rules/tags';

const SUGGESTION_PAUSE_MS = 180;
const MAX_SUGGESTIONS = 8;

/** The tags of a skill, the one being typed, and what the market already calls such things. */
export class TagFieldVM extends ProviderListener {
  tags: readonly string[];
  input = '';
  suggestions: readonly string[] = [];
  highlighted = 0;
  isListOpen = false;

  /** Tags that the skill has already may stay, however long. */
  readonly #stored: readonly string[];
  readonly #search: typeof getSkillTags;
  readonly #latest = new LatestAnswer();
  /**
   * Keeps the reason of a refused `commit` until the text or the tags change. A refused suggestion
   * differs from `input`, so checking `input` again wouldn't find it.
   */
  #typedError = '';
  #running = new AbortController();
  readonly #askSoon = debounce((text: string) => {
    // `#stopSearch` has aborted the controller before, and an aborted one can't be used again.
    this.#running = new AbortController();
    void this.#latest.run(
      () => this.#search(text, { signal: this.#running.signal }),
      (found) => this.#suggest(found.map(({ name }) => name)),
      () => this.#suggest([]),
    );
  }, SUGGESTION_PAUSE_MS);

  constructor(stored: readonly string[] = [], search = getSkillTags) {
    super();
    // Both fields share one array. Changes must therefore store a new one, as `#changeTags` does;
    // an edit in place would make `isChanged` compare the array with itself.
    this.tags = stored;
    this.#stored = stored;
    this.#search = search;
  }

  override didUnMount(): void {
    this.#stopSearch();
  }

  /** What keeps the tags from being saved. */
  get error(): string | undefined {
    return this.#typedError || validateSkillTags(this.tags, this.#stored) || this.#problemOf(this.input);
  }

  get isFull(): boolean {
    return this.tags.length >= MAX_SKILL_TAGS;
  }

  /** With the one that is still being typed. */
  get tagsToSave(): string[] {
    // Blank text is filtered out. Text typed on top of a full list is cut off by the slice.
    return [...this.tags, this.input.trim()].filter(Boolean).slice(0, MAX_SKILL_TAGS);
  }

  get isChanged(): boolean {
    const isSame = this.tags.length === this.#stored.length && this.tags.every((tag, i) => tag === this.#stored[i]);
    return !isSame || this.input.trim() !== '';
  }

  /** Those of a package take the place of all others. */
  replace(tags: readonly string[]): void {
    this.#changeTags(tags);
  }

  remove(tag: string): void {
    this.#changeTags(this.tags.filter((other) => other !== tag));
  }

  readonly type = (input: string): void => {
    this.#typedError = '';
    // What was found for an earlier text must not be added instead of this one.
    const typed = input.trim().toLowerCase();
    // With 'maps' found for 'ma', typing 'major' leaves no match, so Enter adds 'major'.
    const suggestions = this.suggestions.filter((name) => name.toLowerCase().includes(typed));
    this.#set({ input, suggestions, highlighted: 0 });
    this.#searchSoon();
  };

  /** Adds a suggestion, or what was typed. */
  readonly commit = (text = this.input): void => {
    const tag = text.trim();
    if (!tag) return;
    const problem = this.#problemOf(tag);
    if (problem) {
      // The text stays in `input` to be corrected. With the list closed, the next Enter tries that
      // text and not the refused suggestion.
      this.#typedError = problem;
      this.#set({ isListOpen: false });
      return;
    }
    // Cleared first, because `#changeTags` starts a search for whatever `input` holds.
    this.input = '';
    this.#changeTags([...this.tags, tag]);
  };

  readonly commitByKey = (): void => {
    // `undefined` makes `commit` fall back to the typed text, also when an open list has run
    // empty.
    this.commit(this.isListOpen ? this.suggestions[this.highlighted] : undefined);
  };

  move(step: 1 | -1): void {
    const { length } = this.suggestions;
    // Adding `length` keeps the remainder from going negative: up from 0 of two gives (0 - 1 + 2)
    // % 2 = 1, the last one.
    if (length > 0) this.#set({ isListOpen: true, highlighted: (this.highlighted + step + length) % length });
  }

  readonly highlight = (highlighted: number): void => this.#set({ highlighted });

  readonly openList = (): void => this.#set({ isListOpen: this.suggestions.length > 0 });

  readonly closeList = (): void => this.#set({ isListOpen: false });

  #problemOf(text: string): string | undefined {
    const tag = text.trim();
    if (!tag) return undefined;
    const problem = validateSkillTag(tag);
    if (problem) return problem;
    // Case counts here: 'Map' beside 'map' is no duplicate.
    if (this.tags.some((other) => other.trim() === tag)) return t('skillMarket.form.tagDuplicate');
    return this.isFull ? tagLimitText() : undefined;
  }

  #changeTags(tags: readonly string[]): void {
    this.#typedError = '';
    this.#set({ tags: tags.slice(0, MAX_SKILL_TAGS) });
    this.#searchSoon();
  }

  #searchSoon(): void {
    this.#stopSearch();
    const text = this.input.trim();
    if (!text || this.isFull || validateSkillTag(text)) this.#suggest([]);
    else this.#askSoon(text);
  }

  #stopSearch(): void {
    this.#askSoon.cancel();
    // Needed beside the abort: an aborted request fails, and handling that failure would clear the
    // suggestions that `type` has just filtered.
    this.#latest.drop();
    this.#running.abort();
  }

  #suggest(names: readonly string[]): void {
    // Filtered before the cut, so that tags in use don't take up any of the eight places.
    const suggestions = names.filter((name) => name && !this.tags.includes(name)).slice(0, MAX_SUGGESTIONS);
    this.#set({ suggestions, highlighted: 0, isListOpen: suggestions.length > 0 });
  }

  #set(change: Partial<TagFieldVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

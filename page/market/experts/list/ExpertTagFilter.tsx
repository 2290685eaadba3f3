/*
 * Lets the user choose tags from those that the service finds for the typed words. The chosen tags
 * belong to the parent and go back through onChange; whether it is open, the words and the last
 * answer are kept here. While it is open, an effect asks after each change of words, kind or owner
 * and drops the request before. The outcome decides between options, a loading line and a retry
 * button.
 */
import { useEffect, useState } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { readErrorKey } from '../../client/marketFailure';
import { TagFilter, tagOptions } from '../../parts/TagFilter';
import { useSpaceChange } from '../../parts/useSpaceChange';
import { listExpertTags } from '../expertApi';
import type { ExpertKind } from '../records';

/**
 * Holds back typed words only. With a blank field, as on opening, the delay is 0.
 */
const PAUSE_MS = 250;
/**
 * Once this many are chosen, the status speaks of the limit instead of the count.
 */
const MAX_SELECTED_TAGS = 20;

interface ExpertTagFilterProps {
  kind: ExpertKind;
  /** Offers only the tags of the user's own. */
  mine: boolean;
  selected: readonly string[];
  onChange(tags: string[]): void;
}

/** The tags of a search for experts or squads. Mount it anew for the other kind, whose tags are others. */
export function ExpertTagFilter({ kind, mine, selected, onChange }: ExpertTagFilterProps) {
  const { t } = useI18n();
  const [open, setOpen] = useState(false);
  const [query, setQuery] = useState('');
  /** Undefined until the first answer. */
  const [found, setFound] = useState<readonly string[]>();
  const [error, setError] = useState<TextKey>();
  const [attempt, setAttempt] = useState(0);
  // What was found belongs to the space just left. Closing also runs the cleanup of the effect
  // below, which aborts a request under way. The chosen tags are the parent's to reset.
  useSpaceChange(() => {
    setOpen(false);
    setQuery('');
    setFound(undefined);
    setError(undefined);
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    if (!open) return;
    const request = new AbortController();
    const { signal } = request;
    // A request can still settle after it was aborted, and its tags would then replace those for
    // newer words. Success clears the error, since failure is undefined then, and a failure clears
    // the tags.
    const show = (tags: readonly string[] | undefined, failure?: TextKey) => {
      if (signal.aborted) return;
      setFound(tags);
      setError(failure);
    };
    // Each keystroke runs the cleanup, which clears this timer. Four letters typed within 250 ms
    // of each other thus make one request.
    const timer = setTimeout(
      () => {
        listExpertTags({ kind, mine, keyword: query }, { signal }).then(show, (failure: unknown) =>
          show(undefined, readErrorKey(failure)),
        );
      },
      query.trim() ? PAUSE_MS : 0,
    );
    return () => {
      clearTimeout(timer);
      request.abort();
    };
  }, [open, query, kind, mine, attempt]);

  // Raising the attempt is what runs the effect again, as the words are still the same. With the
  // error gone and no tags found, the loading line shows meanwhile.
  function retry() {
    setError(undefined);
    setAttempt(attempt + 1);
  }

  const count = selected.length;
  const isFull = count >= MAX_SELECTED_TAGS;
  const statusKey = count > 0 ? 'mcp.expert.tagSelectedCount' : 'mcp.expert.tagNoneSelected';
  // An error comes before the loading line. Once tags are there this is false, so the earlier ones
  // stay visible while new words are looked up.
  const state = error ? (
    <div className="vz-tag-filter__empty" role="alert">
      <p>{t(error)}</p>
      <VZButton size="sm" onClick={retry}>
        {t('mcp.list.retry')}
      </VZButton>
    </div>
  ) : (
    !found && (
      <p className="vz-tag-filter__empty" role="status">
        {t('mcp.expert.loading')}
      </p>
    )
  );
  return (
    <TagFilter
      open={open}
      onOpenChange={setOpen}
      texts={{
        tags: t('mcp.expert.tagFilter'),
        search: t('mcp.expert.tagSearchPlaceholder'),
        none: t('mcp.expert.tagEmpty'),
        status: t(isFull ? 'mcp.expert.tagLimit' : statusKey, { values: { count } }),
        clear: t('mcp.expert.tagClear'),
      }}
      query={query}
      onQueryChange={setQuery}
      options={tagOptions(selected, found ?? [], query).sort((a, b) => a.localeCompare(b))}
      selected={selected}
      limit={MAX_SELECTED_TAGS}
      onChange={onChange}
      state={state || undefined}
    />
  );
}

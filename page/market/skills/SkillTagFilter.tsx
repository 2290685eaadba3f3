/*
 * Looks up tags while the popover is open and offers them together with the selected ones. The
 * selection belongs to the caller; the open state, the search text and the last answer are kept
 * here.
 */
import { useEffect, useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { getSkillTags } from '../client/skillApi';
import { TagFilter, tagOptions } from '../parts/TagFilter';
import { useSpaceChange } from '../parts/useSpaceChange';

const PAUSE_MS = 160;

interface SkillTagFilterProps {
  /** Offers only the tags of the user's own skills. */
  mine: boolean;
  selected: readonly string[];
  onChange(tags: string[]): void;
}

/** The tags of a skill search. What was looked for among them outlives the popover, but not the space. */
export function SkillTagFilter({ mine, selected, onChange }: SkillTagFilterProps) {
  const { t } = useI18n();
  const [open, setOpen] = useState(false);
  const [query, setQuery] = useState('');
  const [found, setFound] = useState<readonly string[]>([]);

  useSpaceChange(() => {
    setOpen(false);
    setQuery('');
    setFound([]);
  });

  useEffect(() => {
    // While closed, nothing is requested, and the tags found last stay for the next opening.
    if (!open) return;
    const request = new AbortController();
    const { signal } = request;
    // An aborted request may still settle, and its names must not replace those of a newer search.
    const show = (names: string[]) => signal.aborted || setFound(names);
    // Typing m, ma and map with less than 160 ms between them asks once, for map. A failed request
    // empties the tags found.
    const timer = setTimeout(() => {
      getSkillTags(query, { mine, signal }).then(
        (tags) => show(tags.map(({ name }) => name)),
        () => show([]),
      );
    }, PAUSE_MS);
    // Runs before each new search, on closing and on unmount, so it stops both a waiting request
    // and a running one.
    return () => {
      clearTimeout(timer);
      request.abort();
    };
  }, [open, query, mine]);

  const hasTags = selected.length > 0;
  return (
    <TagFilter
      open={open}
      onOpenChange={setOpen}
      texts={{
        tags: t('skillMarket.filter.tags'),
        search: t('skillMarket.filter.searchTags'),
        none: t('skillMarket.filter.noTags'),
        status: t(hasTags ? 'skillMarket.filter.tagsSelected' : 'skillMarket.filter.noTagsSelected'),
        clear: t('skillMarket.filter.clear'),
      }}
      query={query}
      onQueryChange={setQuery}
      options={tagOptions(selected, found, query)}
      selected={selected}
      onChange={onChange}
    />
  );
}

/*
 * Lets the user narrow a connector search by tags that are fetched while the popover is open.
 * Opening it or typing starts a delayed request, whose answer is merged with the selected tags
 * into the options. The selection belongs to the parent; only the query, the tags found and the
 * open state live here.
 */
import { useEffect, useMemo, useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { readErrorKey } from '../../client/marketFailure';
import { TagFilter } from '../../parts/TagFilter';
import { useSpaceChange } from '../../parts/useSpaceChange';
import { fetchMcpTags } from '../connectorApi';
import type { McpTag } from '../records';
import { tagRows } from './tagRows';

/**
 * Typing on within this time cancels the waiting request, so a quickly typed word costs one call.
 */
const PAUSE_MS = 160;
const MAX_TAGS = 100;

interface ConnectorTagFilterProps {
  /** Offers only the tags of the user's own connectors. */
  mine: boolean;
  selected: readonly string[];
  onChange(tags: string[]): void;
}

/** The tags of a connector search. What was looked for among them outlives the popover, but not the space. */
export function ConnectorTagFilter({ mine, selected, onChange }: ConnectorTagFilterProps) {
  const { t } = useI18n();
  const [open, setOpen] = useState(false);
  const [query, setQuery] = useState('');
  const [found, setFound] = useState<readonly McpTag[]>([]);
  const options = useMemo(() => tagRows(selected, found), [selected, found]);
  // Closing also runs the effect's cleanup, which stops a request begun in the old space.
  useSpaceChange(() => {
    setOpen(false);
    setQuery('');
    setFound([]);
  });

  useEffect(() => {
    if (!open) return;
    const request = new AbortController();
    const { signal } = request;
    const complain = beginDeed('mcp.list.error.unknown', 'tags');
    const timer = setTimeout(() => {
      // Checked again on arrival, since an answer may already be on its way when the request is
      // aborted; tags for an older query must not replace newer ones.
      fetchMcpTags(query, { limit: MAX_TAGS, mode: mine ? 'mine' : 'all', signal }).then(
        (tags) => signal.aborted || setFound(tags),
        (failure) => signal.aborted || complain(reasonOf(failure)),
      );
    }, PAUSE_MS);
    // Runs on closing, on unmounting and before each new query or change of `mine`.
    return () => {
      clearTimeout(timer);
      request.abort();
    };
  }, [open, query, mine]);

  const count = selected.length;
  return (
    <TagFilter
      open={open}
      onOpenChange={setOpen}
      texts={{
        tags: t('mcp.filter.tags'),
        search: t('mcp.filter.searchTags'),
        none: t('mcp.filter.noTags'),
        status: count > 0 ? t('mcp.filter.tagsSelected', { values: { count } }) : t('mcp.filter.noTagsSelected'),
        clear: t('mcp.filter.clear'),
      }}
      query={query}
      onQueryChange={setQuery}
      options={options}
      selected={selected}
      onChange={onChange}
    />
  );
}

/**
 * Stands outside the component, so it uses the imported `t` and not the hook's.
 */
const reasonOf = (failure: unknown) => t(readErrorKey(failure));

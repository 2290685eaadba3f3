import { useEffect, useState } from 'react';

const QUIET_MS = 160;

/**
 * The options for a query, asked for when the typing has paused. Those of the query before stay until the answer is
 * there; before the first answer and after a failure there are none. `search` must stay the same function.
 */
export function useOptionSearch<Option>(
  search: ((query: string) => Promise<Option[]>) | undefined,
  query: string,
): Option[] | undefined {
  const [options, setOptions] = useState<Option[]>();

  useEffect(() => {
    if (!search) return setOptions(undefined);
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const answer = await search(query).catch(() => undefined);
      if (isCurrent) setOptions(answer);
    }, QUIET_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [search, query]);

  return options;
}

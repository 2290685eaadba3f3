import { useEffect, useSyncExternalStore } from 'react';
import type { LateCode } from './lateCode';

/** The code once it is there. While it is `wanted`, a failed download is made again. */
export function useLateCode<Code>(late: LateCode<Code>, wanted = true): Code | undefined {
  useEffect(() => (wanted && late.current === undefined ? late.want() : undefined), [late, wanted]);
  return useSyncExternalStore(late.subscribe, () => (wanted ? late.current : undefined));
}

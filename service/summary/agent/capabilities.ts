import type { Service } from '../../service';
import { table } from '../../store/table';

/** What differs from the defaults: under a space's id there, under an empty one everywhere. */
const changes = table<Record<string, unknown>>('summaryCapabilities');

const DEFAULTS = { enabled: true, contract_version: '2', max_time_range_days: 90, direct_team_workflow: false };

/** What the agent offers in a space. Clients that find it switched off show their older forms. */
export function capabilitiesIn(service: Service, spaceId: string) {
  return { ...DEFAULTS, ...changes(service).get(''), ...changes(service).get(spaceId) };
}

export function changeCapabilities(service: Service, change: Record<string, unknown>, spaceId = ''): void {
  changes(service).set(spaceId, { ...changes(service).get(spaceId), ...change });
}

/*
 * Adds the search's callbacks to the registry's parameter type by declaration merging; each is
 * optional.
 */
import type { LegacyChannelHit, LegacyMessageHit } from '../service/legacyRecords';
import type { DocSearchHit, DriveSearchHit } from '../service/searchRecords';

/**
 * Pairs each kind with its record, so checking the kind also narrows the hit.
 */
export type HitOfKind =
  | [hit: LegacyChannelHit, kind: 'contacts' | 'group']
  | [hit: LegacyMessageHit, kind: 'message']
  | [hit: LegacyMessageHit, kind: 'file'];

declare module '@/framework/registry/slots' {
  interface GlobalSearchParam {
    /** A hit of the classic search was chosen. */
    onClick?(...hit: HitOfKind): void;
    onOpenDoc?(hit: DocSearchHit): void;
    onOpenDriveHit?(hit: DriveSearchHit): void;
    hideModal?(): void;
  }
}

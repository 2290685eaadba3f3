import { ZERuv } from '../app/ZERuv';

interface Origin {
  /** The current space when not given. */
  viewerSpaceId?: string;
  homeSpaceId?: string;
  homeSpaceName?: string;
  /** An older service judges by itself and says 1. It counts only without a home space. */
  isExternalLegacy?: number;
  sourceSpaceNameLegacy?: string;
}

/** Whether a person or thing comes from another space than the viewer's, and then that space's name. */
export function resolveExternalForViewer(origin: Origin): { isExternal: boolean; sourceSpaceName: string } {
  const { viewerSpaceId = ZERuv.shared.currentSpaceId, homeSpaceId } = origin;
  const isExternal = homeSpaceId ? homeSpaceId !== viewerSpaceId : origin.isExternalLegacy === 1;
  const name = homeSpaceId ? origin.homeSpaceName : origin.sourceSpaceNameLegacy;
  return { isExternal, sourceSpaceName: (isExternal && name) || '' };
}

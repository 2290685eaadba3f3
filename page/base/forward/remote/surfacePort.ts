import type { ForwardItem } from '@/im/services/overlayHost';
import type { SurfaceModel } from './surfaceModel';

export interface SurfaceEnvelope {
  version: 1;
  /** Of the session: one opening of the picker. */
  id: string;
  revision: number;
  /** Null when the session ends. */
  model: SurfaceModel | null;
}

/** An embedding host's way to draw the picker itself. */
export interface ForwardSurfacePort {
  /** The host sends `{ id, revision, action }`, naming the envelope that its user has acted on. */
  subscribe(onAction: (message: unknown) => void): () => void;
  /** A failure ends the session and cancels the picker. */
  publish(envelope: SurfaceEnvelope): void | Promise<void>;
  resolveAvatar?(item: ForwardItem): string | undefined;
}

let installed: ForwardSurfacePort | undefined;

export function getForwardSurfacePort(): ForwardSurfacePort | undefined {
  return installed;
}

/** The client installs none itself. It holds for the pickers that are opened from now on. @public */
export function setForwardSurfacePort(port: ForwardSurfacePort | undefined): void {
  installed = port;
}

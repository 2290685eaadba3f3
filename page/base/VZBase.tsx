import { type ReactNode, useEffect, useState } from 'react';
import type { OverlayHost } from '@/framework/registry/slots';

interface Props {
  /** Gets the host once it is placed. */
  onContext?: (host: OverlayHost) => void;
  children?: ReactNode;
}

/** The place around the main window's content for the overlays that any feature may open. None does so far. */
export function VZBase({ onContext, children }: Props) {
  const [host] = useState<OverlayHost>({});
  useEffect(() => {
    onContext?.(host);
  }, [onContext, host]);
  return children;
}

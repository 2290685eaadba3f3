/*
 * Renders a placeholder while a host draws over it, and sends the placeholder's visible rectangle
 * to the host through a `HostTakeover` whenever it changes. News travels back by subscription: a
 * state with the phase "error" turns the placeholder into an error, and a closing that carries
 * this request's id calls `onClose`. When the element leaves the page, the place is first reported
 * as invisible and then the request is released.
 */
import { X } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { RendererState } from '../states/RendererState';
import { followSlot, measureHostPreviewSlot } from './followSlot';
import { HostTakeover } from './HostTakeover';
import type { Bounds, HostPreviewState } from './hostRecords';
import './HostFilePreviewSlot.css';

const NOWHERE = { x: 0, y: 0, width: 0, height: 0 };
const LONGEST_ERROR = 1000;

interface HostFilePreviewSlotProps {
  requestId: string;
  failed?: boolean;
  takeover?: HostTakeover;
  onClose(): void;
  onRetry?(): void;
}

/** Keeps a place for a host to draw over, and tells the host where that is. */
export function HostFilePreviewSlot(props: HostFilePreviewSlotProps) {
  const { requestId, failed = false, takeover = HostTakeover.shared, onClose, onRetry } = props;
  const { t } = useI18n();
  const slot = useRef<HTMLDivElement>(null);
  const [state, setState] = useState<HostPreviewState>();
  const closeIfOwn = useEffectEvent((closed: string) => closed === requestId && onClose());

  useEffect(() => takeover.subscribeHostAttachmentState(setState), [takeover]);
  useEffect(() => takeover.subscribeHostAttachmentClosed((closed) => closeIfOwn(closed)), [takeover]);

  useEffect(() => {
    const element = slot.current;
    if (!element) return;
    // The layout sent last, as JSON, so that frames in which nothing moved send nothing.
    let last = '';
    function report(bounds: Bounds | undefined) {
      const layout = { version: 1, requestId, visible: !!bounds, bounds: bounds ?? NOWHERE } as const;
      if (JSON.stringify(layout) === last) return;
      last = JSON.stringify(layout);
      takeover.updateHostAttachmentLayout(layout).catch(() => undefined);
    }

    const following = new AbortController();
    const nudge = followSlot(
      element,
      () => report(failed ? undefined : measureHostPreviewSlot(element)),
      following.signal,
    );
    // Forgetting the last layout makes the next measurement go out even if nothing moved. The
    // listener is also called on subscribing, which asks for the first measurement.
    const stop = takeover.subscribeHostAttachmentPreview(() => {
      last = '';
      nudge();
    });
    return () => {
      stop();
      // Comes before the last report, so that no pending frame can measure again and declare the
      // place visible after it.
      following.abort();
      // Has to go out while the request is active, because the takeover drops layouts of any
      // other.
      report(undefined);
      // An effect also ends while its element stays.
      queueMicrotask(() => element.isConnected || takeover.releaseHostAttachmentPreview(requestId));
    };
  }, [takeover, requestId, failed]);

  // An empty string is an error without words, and undefined is no error, hence the comparison
  // with undefined below.
  const hostError = state?.requestId === requestId && state.phase === 'error' ? (state.error ?? '') : undefined;
  // A reason of 1000 characters is still shown; an empty or longer one gives way to the general
  // text.
  const reason = !failed && hostError && hostError.length <= LONGEST_ERROR && hostError;
  return (
    <div ref={slot} className="vz-renderer">
      {failed || hostError !== undefined ? (
        <RendererState type="error" message={reason || t('base.messageFile.previewFailed')} onRetry={onRetry} />
      ) : (
        <RendererState type="loading" />
      )}
      <IconButton className="vz-host-slot__close" icon={<X />} label={t('base.filePreview.close')} onClick={onClose} />
    </div>
  );
}

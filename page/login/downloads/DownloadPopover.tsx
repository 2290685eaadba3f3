/*
 * Shows the download address of one platform as a QR code, in a dialog that floats beside its
 * anchor. The state from useMobileDownloadUrl drives both parts: its status picks what CodeArea
 * shows, and its address feeds the direct link of AndroidLinks. Floating UI places the box and
 * reports a dismissal through onDismiss, after which the parent has to unmount the dialog.
 */
import { arrow, autoUpdate, FloatingArrow, flip, offset, shift, useDismiss, useFloating } from '@floating-ui/react';
import { ExternalLink } from 'lucide-react';
import { QRCodeSVG } from 'qrcode.react';
import { useRef } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import {
  ANDROID_UPDATER_PATH,
  IOS_UPDATER_PATH,
  type MobileDownloadUrlState,
  useMobileDownloadUrl,
} from '@/framework/download/mobileDownload';
import { webOrigin } from '@/framework/navigation/docLink';
import { apiFetchJson } from '@/framework/rest/apiFetch';
import { loginT } from '../texts/loginT';
import './DownloadPopover.css';

interface DownloadPopoverProps {
  platform: 'android' | 'ios';
  /**
   * Null as long as the button's element has not been mounted.
   */
  anchor: HTMLElement | null;
  onDismiss(): void;
}

/** Exists only while it is open, so every opening asks for the address anew. */
export default function DownloadPopover({ platform, anchor, onDismiss }: DownloadPopoverProps) {
  const isAndroid = platform === 'android';
  const path = isAndroid ? ANDROID_UPDATER_PATH : IOS_UPDATER_PATH;
  const download = useMobileDownloadUrl(path, apiFetchJson, ZERuv.apiClient.config.apiURL, webOrigin());

  const tip = useRef<SVGSVGElement>(null);
  // The dialog is open for as long as it is mounted, so the only change to report is a closing,
  // and onDismiss can ignore the arguments it gets. The middleware runs in order: an 8 px gap, a
  // flip to the other side when space runs out, a shift along the edge, and the arrow last,
  // because it must point from the final position.
  const { refs, floatingStyles, context } = useFloating({
    open: true,
    onOpenChange: onDismiss,
    elements: { reference: anchor },
    strategy: 'fixed',
    middleware: [offset(8), flip({ padding: 8 }), shift({ padding: 8 }), arrow({ element: tip })],
    whileElementsMounted: autoUpdate,
  });
  // The hook itself listens on the document for Escape and for presses outside. A press on the
  // anchor does not count as outside, so the button's own click handler decides what that does.
  useDismiss(context);

  const title = loginT(`download.${platform}QrTitle`);
  return (
    <div ref={refs.setFloating} className="vz-download" style={floatingStyles} role="dialog" aria-label={title}>
      <FloatingArrow ref={tip} context={context} className="vz-download__arrow" width={12} height={6} />
      <CodeArea download={download} label={isAndroid ? title : loginT('download.iosQrLabel')} />
      <strong>{title}</strong>
      {isAndroid && <AndroidLinks downloadUrl={download.downloadUrl} />}
    </div>
  );
}

/**
 * The branches exclude each other by status. Only a failure offers the retry, which is the hook's
 * own, so the dialog stays open while the address is asked for again.
 */
function CodeArea({ download, label }: { download: MobileDownloadUrlState; label: string }) {
  return (
    <div className="vz-download__code" data-status={download.status}>
      {download.status === 'loading' && <Spinner size="lg" label={loginT('download.loadingAddress')} />}
      {download.status === 'ready' && (
        <div className="vz-download__paper" data-theme="light">
          <QRCodeSVG value={download.downloadUrl} size={104} aria-label={label} />
        </div>
      )}
      {download.status === 'error' && (
        <>
          <p className="vz-login__hint" role="alert">
            {loginT('download.addressLoadFailed')}
          </p>
          <VZButton variant="ghost" size="sm" onClick={download.retry}>
            {loginT('download.retry')}
          </VZButton>
        </>
      )}
    </div>
  );
}

/**
 * Without an address the same words appear as plain disabled text instead of a link that leads
 * nowhere. The releases button does not depend on the address, so it stays usable when loading
 * fails.
 */
function AndroidLinks({ downloadUrl }: { downloadUrl: string | undefined }) {
  // Vite fills this in at build time; a build without the value has no releases button.
  const releasesUrl: string | undefined = import.meta.env.BUILD_ANDROID_RELEASES_URL;
  return (
    <>
      {downloadUrl ? (
        // Browsers ignore `download` on another origin; the new tab keeps the login page where it is.
        <a href={downloadUrl} download target="_blank" rel="noopener noreferrer">
          {loginT('download.androidDirectDownload')}
        </a>
      ) : (
        <span className="vz-download__unavailable" aria-disabled>
          {loginT('download.androidDirectDownload')}
        </span>
      )}
      {releasesUrl && (
        <VZButton
          variant="ghost"
          size="sm"
          icon={<ExternalLink />}
          aria-label={loginT('download.openGithubReleases')}
          onClick={() => window.open(releasesUrl, '_blank', 'noopener,noreferrer')}
        >
          {loginT('download.githubManualDownload')}
        </VZButton>
      )}
    </>
  );
}

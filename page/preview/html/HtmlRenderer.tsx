/*
 * Previews an HTML file in a sandboxed frame, or shows its source. The bytes come from one of two
 * loading hooks, are decoded to text and prepared as a document for the frame. Messages from the
 * frame lead back into state: a render error switches to the source with a notice above it, and a
 * policy violation replaces the preview by an explanation. The branches at the end depend on their
 * order: load error, no text, source, blocked, preview.
 */
import { ShieldAlert } from 'lucide-react';
import { useMemo, useState } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { SandboxedFrame } from '@/framework/frames/SandboxedFrame';
import { useI18n } from '@/framework/text/I18nProvider';
import type { JsonObject } from '@/imClient/frames';
import type { RendererProps, ViewMode } from '../renderer';
import { SizedSource } from '../source/SizedSource';
import { ContentGate } from '../states/ContentGate';
import { DownloadFileButton } from '../states/FileTooLarge';
import { RendererState } from '../states/RendererState';
import { useFileContent, useText } from '../useFileContent';
import { useReport } from '../useReport';
import { prepareDocument } from './prepareDocument';
import { attachmentKey, isBrowserHtmlAttachment } from './runtime/attachment';
import { useHtmlAttachmentContent } from './runtime/useHtmlAttachment';

export function HtmlRenderer(props: RendererProps) {
  // A new key makes React start afresh, so the mode, the block and the errors of one attachment
  // don't pass to the next.
  return <HtmlFile key={attachmentKey(props.file)} {...props} />;
}

function HtmlFile({ file, viewMode: hostMode, onViewModeChange, onError }: RendererProps) {
  const { t } = useI18n();
  const isGuarded = isBrowserHtmlAttachment(file);
  // Hooks must be called at each render, so both loaders are, with opposite flags, and the result
  // of one is used.
  const guarded = useHtmlAttachmentContent(file, isGuarded);
  const plain = useFileContent(file, !isGuarded);
  const content = isGuarded ? guarded : plain;
  const text = useText(content.bytes);
  // Prepared again only for another text or base address, not when the mode or an error changes.
  const html = useMemo(() => prepareDocument(text, file.previewBaseUrl), [text, file.previewBaseUrl]);

  const [ownMode, setOwnMode] = useState<ViewMode>('preview');
  const [blocked, setBlocked] = useState(false);
  const [renderError, setRenderError] = useState<string>();
  const mode = hostMode ?? ownMode;
  // A parent that passes `onViewModeChange` has to hand the new mode back as `viewMode`; the own
  // mode no longer changes then.
  const setMode = onViewModeChange ?? setOwnMode;
  useReport(content.error ?? renderError, onError);

  // Whoever leads back to the preview, the old failure is over.
  const [drawnMode, setDrawnMode] = useState(mode);
  // React renders again at once when state is set during rendering. The comparison keeps that from
  // going on forever.
  if (mode !== drawnMode) {
    setDrawnMode(mode);
    if (mode === 'preview') setRenderError(undefined);
  }

  function showSourceUnder(error: string) {
    // Survives the switch that follows, because only a change to the preview clears it.
    setRenderError(error);
    setMode('source');
  }

  // Handles what the framed document posts; messages of other types are ignored.
  function receive({ type, directive, message }: JsonObject) {
    if (type === 'html-csp-violation') {
      console.warn('[HtmlRenderer] CSP violation inside iframe, disable HTML preview.', directive);
      // Nothing takes this back, so a retry of the preview ends at the explanation again for as
      // long as this component lives.
      setBlocked(true);
    } else if (type === 'html-render-error') {
      // A stranger's words, which would read like the client's own in its notice.
      console.warn('[HtmlRenderer] The document reports an error.', message);
      const reason = t('base.filePreview.html.unknownError');
      showSourceUnder(t('base.filePreview.html.renderError', { values: { message: reason } }));
    }
  }

  // A file that is too large or expired isn't met with this retry, but falls through to the
  // branches below.
  if (isGuarded && guarded.error && !guarded.tooLarge && !guarded.expired) {
    return (
      <RendererState type="error" message={guarded.error} onRetry={guarded.reload}>
        <DownloadFileButton file={file} />
      </RendererState>
    );
  }
  // An empty text alone doesn't tell why it is empty, so the gate is given the whole state of the
  // loading, with the notice for an empty file as its child.
  if (!text) {
    return (
      <ContentGate file={file} content={content}>
        <RendererState type="empty" />
      </ContentGate>
    );
  }
  // Stands before the test for `blocked`, so that the source can still be read when the preview is
  // refused.
  if (mode === 'source') {
    const retry = (
      <VZButton size="sm" onClick={() => setMode('preview')}>
        {t('base.filePreview.html.retryPreview')}
      </VZButton>
    );
    return (
      <div className="vz-renderer">
        {renderError && (
          <Notice className="vz-renderer__notice" tone="warning" action={retry}>
            {renderError}
          </Notice>
        )}
        <SizedSource text={text} size={content.size} language="html" hint="largeFilePlainHintPerf" />
      </div>
    );
  }
  if (blocked) {
    return (
      <RendererState
        type="error"
        icon={<ShieldAlert />}
        message={t('base.filePreview.html.safePreviewBlockedTitle')}
        description={
          <>
            <span>{t('base.filePreview.html.safePreviewBlockedMessage')}</span>
            <span>{t('base.filePreview.html.safePreviewBlockedSubmessage')}</span>
          </>
        }
      >
        <VZButton onClick={() => setMode('source')}>{t('base.filePreview.html.viewSource')}</VZButton>
        <DownloadFileButton file={file} bytes={guarded.bytes} variant="primary" />
      </RendererState>
    );
  }
  return (
    <div className="vz-renderer">
      <SandboxedFrame
        title={file.name}
        html={html}
        loading={<RendererState type="loading" message={t('base.filePreview.html.rendering')} />}
        onMessage={receive}
        onError={() => showSourceUnder(t('base.filePreview.html.renderFailedSwitchSource'))}
      />
    </div>
  );
}

/*
 * Shows one HTML attachment as a whole page, with a switch between views, a download and a way
 * back to the chat. The file is passed on only while there is a session. When that ends, the next
 * render drops the renderer and the file's buttons and shows the notice of expiry, and an effect
 * then removes the stored descriptor.
 */
import { Download } from 'lucide-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { loadPage } from '@/framework/navigation/loadPage';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { useI18n } from '@/framework/text/I18nProvider';
import { ViewModeSwitch } from '../../panel/headerControls';
import type { ViewMode } from '../../renderer';
import { HtmlRenderer } from '../HtmlRenderer';
import { currentAttachmentSession, subscribeAttachmentSession } from '../runtime/session';
import { useHtmlAttachmentActions } from '../runtime/useHtmlAttachment';
import { type HtmlPreviewDescriptor, htmlPreviewDescriptorKey } from './descriptor';
import './HtmlAttachmentPreview.css';

/** A tab of its own for one attachment. It lasts through reloads, for as long as its owner's login does. */
export function HtmlAttachmentPreview({ descriptor }: { descriptor?: HtmlPreviewDescriptor }) {
  const { t } = useI18n();
  const [viewMode, setViewMode] = useState<ViewMode>('preview');
  // The snapshot is a boolean because React compares snapshots by identity: a session object built
  // anew at each call would look like an endless change.
  const hasSession = useSyncExternalStore(subscribeAttachmentSession, () => !!currentAttachmentSession());
  const file = hasSession ? descriptor?.file : undefined;
  // When the file goes, the key inside this hook changes, which aborts a download still under way.
  const actions = useHtmlAttachmentActions(file);
  const title = file?.name || t('base.htmlAttachment.title');
  // A tab without a descriptor gets the same message as one whose login has ended.
  const error = file ? actions.error : t('base.htmlAttachment.expired');

  useEffect(() => {
    document.title = title;
  }, [title]);

  // Also runs on the first render, so a tab loaded without a login clears its entry too, and a
  // later reload finds none.
  useEffect(() => {
    if (descriptor && !hasSession) safeSessionStorage.removeItem(htmlPreviewDescriptorKey(descriptor.id));
  }, [descriptor, hasSession]);

  return (
    <main className="vz-preview vz-html-page">
      <header className="vz-preview__head">
        <h1 className="vz-preview__title">
          <CutText>{title}</CutText>
        </h1>
        {file && (
          <>
            <ViewModeSwitch value={viewMode} onChange={setViewMode} />
            <VZButton icon={<Download />} loading={actions.pending} onClick={actions.download}>
              {t(actions.pending ? 'base.htmlAttachment.preparing' : 'base.filePreview.download')}
            </VZButton>
          </>
        )}
        <VZButton onClick={() => loadPage('/')}>{t('base.htmlAttachment.returnToChat')}</VZButton>
      </header>
      {error && (
        <Notice className="vz-renderer__notice" tone="error">
          {error}
        </Notice>
      )}
      <div className="vz-renderer">
        {file && <HtmlRenderer file={file} viewMode={viewMode} onViewModeChange={setViewMode} />}
      </div>
    </main>
  );
}

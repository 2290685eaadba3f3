import { APIClient } from '@/framework/rest/apiClient';
import { resolveApiURL } from '@/framework/rest/resolveApiUrl';
import { i18n, loadBaseTexts } from '@/framework/text/i18n';
import {
  configureHtmlAttachmentRuntime,
  currentAttachmentSession,
  storedAttachmentSession,
} from '@/preview/html/runtime/session';
import { readHtmlPreviewDescriptor } from '@/preview/html/standalone/descriptor';
import { HtmlAttachmentPreview } from '@/preview/html/standalone/HtmlAttachmentPreview';
import { renderPage } from './renderPage';

/** Starts the page of one HTML attachment, with nothing of the chat. The document has set the theme already. */
export function startHtmlPreview(): void {
  document.body.classList.add('vz-html-preview-host');
  const descriptor = readHtmlPreviewDescriptor();
  const apiURL = resolveApiURL({ isDesktop: false, isDev: false });

  configureHtmlAttachmentRuntime(() => {
    const session = descriptor && storedAttachmentSession(descriptor.ownerSessionId, descriptor.spaceId, apiURL);
    return session?.uid === descriptor?.ownerUid ? session : undefined;
  });
  const { config } = APIClient.shared;
  config.apiURL = apiURL;
  config.tokenCallback = () => currentAttachmentSession()?.token;
  config.spaceIdCallback = () => currentAttachmentSession()?.spaceId;

  i18n.init();
  // The root view waits for the texts too, and shows their failure.
  loadBaseTexts().catch(() => undefined);
  renderPage(<HtmlAttachmentPreview descriptor={descriptor} />);
}

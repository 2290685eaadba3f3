/*
 * Takes a summary's text out of the page by forwarding it to a chat, copying it, or turning it
 * into a document. Each way begins a deed with its failure text, calls its service, and ends in a
 * success toast or a complaint. The two key fields tell listeners which result is being worked on,
 * and change through `#set` alone. Conversion settles its ending before the request goes out:
 * either a registered opener shows the document, or a blank tab opened during the click is sent to
 * its address. A document that exists but wasn't shown is offered through a notice with a link.
 */
import { createElement } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import type { ToastOptions } from '@/framework/controls/ToastCard';
import { toast } from '@/framework/controls/toast';
import { webOrigin } from '@/framework/navigation/docLink';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getDocsDocumentOpener } from '../../citations/documentOpener';
import { stripCitationMarkers } from '../../citations/stripMarkers';
import { SummaryForwardContextExpiredError } from '../../port/legacySummaryMessagingPort';
import { convertSummaryToDoc, validateDocsDocumentLink } from '../../service/calls/documents';
import {
  convertDocErrorDocument,
  convertDocErrorMessage,
  resolveConvertDocErrorKey,
} from '../../service/documentErrors';
import type { DocumentLink } from '../../service/records';
import { isByPerson, isMultiPerson } from '../model/detailRules';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import type { DetailState } from '../model/state';
import { DocumentNotice } from './DocumentNotice';

const DOCUMENT_NOTICE_SECONDS = 8;

/** The results of a page, each with a progress of its own. */
export type ResultKey = 'team-result' | 'personal-result' | 'team-collab';

/** Takes a summary out of the page: into a chat, onto the clipboard, or into a document. */
export class ExportVM extends ProviderListener {
  /**
   * The result whose copy is running. A copy of another result takes the field over, see the check
   * at the end of `copy`.
   */
  copyingKey?: ResultKey;
  /**
   * Doubles as a lock: while it is set, `convert` turns away every press, whichever result it is
   * for.
   */
  convertingKey?: ResultKey;

  readonly #vm: SummaryDetailVM;

  constructor(vm: SummaryDetailVM) {
    super();
    this.#vm = vm;
  }

  forward(): void {
    const { taskId: summary_id, messaging } = this.#vm;
    // Reads the state anew at each call, as `content` below is called later, when the text may
    // have changed.
    const textNow = () => stripCitationMarkers(forwardedText(this.#vm.state), { closeGaps: true }).trim();
    const shown = textNow();
    if (!shown) return;
    Zoz.shared.track('smart_summary_forward_panel_opened', { summary_id });
    const complain = beginDeed('summary.detail.forwardFailed');
    messaging.requestForward({
      // Whoever comes back to the window with this click may see an old text for a moment more.
      content: () => textNow() || shown,
      title: t('summary.detail.forwardToChat'),
      onComplete({ kind, failed, total }) {
        // A forward that failed everywhere isn't counted. A partial one is, with `total` as it
        // stands: 2 failed of 5 still sends 5.
        if (kind === 'all-failed') return complain();
        if (kind === 'partial') complain(t('summary.detail.partialForwardFailed', { values: { failed, total } }));
        else toast.success(t('summary.detail.forwarded'));
        Zoz.shared.track('smart_summary_forwarded', { summary_id, target_count: total });
      },
      onError(failure) {
        // Only an expired context gets a text of its own; any other failure passes `false` instead
        // of a text.
        const isExpired = failure instanceof SummaryForwardContextExpiredError;
        complain(isExpired && t('summary.detail.forwardContextChanged'));
      },
    });
  }

  /** The markers stay, so that a copy can be checked against its sources. */
  async copy(content: string, key: ResultKey): Promise<void> {
    if (!content.trim()) return;
    this.#set({ copyingKey: key });
    const complain = beginDeed('summary.detail.copyFailed');
    const isCopied = await copyToClipboard(content);
    if (!this.#vm.isOpen) return;
    // If a second result was pressed meanwhile, the field holds that one's key, and clearing it
    // would stop the wrong spinner. So a late end of 'team-result' leaves 'personal-result' alone.
    if (this.copyingKey === key) this.#set({ copyingKey: undefined });
    if (isCopied) {
      Zoz.shared.track('smart_summary_copied', { summary_id: this.#vm.taskId });
      toast.success(t('summary.detail.copySuccess'));
    } else {
      complain();
    }
  }

  async convert(content: string, key: ResultKey): Promise<void> {
    const { state, taskId } = this.#vm;
    if (!content.trim() || this.convertingKey) return;
    const origin = webOrigin();
    // Asked once, before the request, so that the tab opened now and the ending chosen later
    // agree.
    const openDocument = getDocsDocumentOpener();
    // Within the click, or the browser takes the tab for a pop-up.
    const tab = openDocument ? undefined : openBlankTab();
    this.#set({ convertingKey: key });
    const complain = beginDeed('summary.detail.convertFailed');
    try {
      const title = state.detail?.title || t('summary.detail.defaultTitle');
      const answer = await convertSummaryToDoc(title, stripCitationMarkers(content));
      // The page closed during the request. The blank tab would stay behind empty, so it goes too,
      // and nothing is reported.
      if (!this.#vm.isOpen) {
        tab?.close();
        return;
      }
      const document = validateDocsDocumentLink(answer, origin, { allowRelative: true });
      // Given the shape of a failed response, so that an answer without a usable link takes the
      // same way through the `catch` as a refusal by the service.
      if (!document) throw Object.assign(new Error(), { response: { data: { error: 'create_unconfirmed' } } });
      Zoz.shared.track('smart_summary_converted_to_doc', { summary_id: taskId, doc_id: document.docId });
      if (openDocument) await this.#showDocument(document, openDocument, complain);
      else showInTab(document, tab, complain);
    } catch (failure) {
      tab?.close();
      if (this.#vm.isOpen) reportFailedConversion(failure, origin, openDocument, complain);
    } finally {
      // Runs on every way out, the early return included; otherwise the lock would bar all later
      // conversions.
      this.#set({ convertingKey: undefined });
    }
  }

  async #showDocument(document: DocumentLink, openDocument: OpenDocument, complain: Complain): Promise<void> {
    // A rejection becomes `false` here. Left to reach the `catch` in `convert`, it would be
    // reported as a failed conversion, though the document exists.
    const isShown = await openDocument(document).then(
      () => true,
      () => false,
    );
    if (!this.#vm.isOpen) return;
    if (isShown) toast.success(t('summary.detail.convertSuccess'));
    else complain(t('summary.detail.convertOpenFailed'), { tone: 'warning', ...noticeOf(document, openDocument) });
  }

  #set(change: Partial<ExportVM>): void {
    // A key given as `undefined` is assigned too, which is how a finished deed clears its field.
    Object.assign(this, change);
    this.notifyListener();
  }
}

type OpenDocument = NonNullable<ReturnType<typeof getDocsDocumentOpener>>;

/** The text that the page shows first. */
export function forwardedText(state: DetailState): string {
  const [own, shared] = [state.personalResult?.content, state.detail?.result?.content];
  // A summary by person with a single participant prefers the user's own text, all others the
  // shared one. Only null or undefined moves on to the other text; an empty string counts as
  // found.
  return (isByPerson(state) && !isMultiPerson(state) ? (own ?? shared) : (shared ?? own)) ?? '';
}

function openBlankTab(): Window | null {
  const tab = window.open('', '_blank');
  // Cut by hand, because `window.open` with `noopener` returns null, and the tab is needed later
  // to send it to the document.
  if (tab) tab.opener = null;
  return tab;
}

function showInTab(document: DocumentLink, tab: Window | null | undefined, complain: Complain): void {
  // The tab is null if the browser blocked it, and may have been closed by the user while the
  // service worked.
  if (tab && !tab.closed) {
    tab.location.href = document.url;
    toast.success(t('summary.detail.convertSuccess'));
  } else {
    complain(t('summary.detail.convertPopupBlocked'), { tone: 'warning', ...noticeOf(document) });
  }
}

/** A document that was made all the same must be findable, or the user would make a second one. */
function reportFailedConversion(
  failure: unknown,
  origin: string,
  openDocument: OpenDocument | undefined,
  complain: Complain,
): void {
  const document = convertDocErrorDocument(failure, origin);
  if (!document) {
    complain(convertDocErrorMessage(failure));
    return;
  }
  const reason = resolveConvertDocErrorKey(failure);
  // Without a known reason the filter drops the gap, and only the sentence about the kept document
  // remains.
  const text = [reason && t(reason), t('summary.detail.convertDocumentRetained')].filter(Boolean).join(' ');
  complain(text, noticeOf(document, openDocument));
}

/** The way to the document, under the notice. */
function noticeOf(document: DocumentLink, openDocument?: OpenDocument): ToastOptions {
  // Stays undefined without an opener, and the link then follows its own `href`. With one, a click
  // tries the opener again.
  const onOpen =
    openDocument &&
    (() => {
      // The click comes after the conversion is over, so it is a deed of its own.
      const complain = beginDeed('summary.detail.convertOpenFailed');
      openDocument(document).catch(() => complain(undefined, { tone: 'warning' }));
    });
  // `createElement`, since a `.ts` file can't hold JSX.
  const description = createElement(DocumentNotice, { url: document.url, showsAddress: Boolean(openDocument), onOpen });
  return { description, duration: DOCUMENT_NOTICE_SECONDS };
}

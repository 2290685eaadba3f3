/*
 * Shows the terms of voice input and takes the user's answer. The view model loads the terms as
 * HTML, and their value picks the view: undefined draws a skeleton, an empty string an error, and
 * anything else goes through the sanitizer into the page. Accepting is possible only once terms
 * are there, while back and cancel close the page without storing anything.
 */
import { useLayoutEffect, useRef } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { htmlSanitizer } from '@/framework/format/htmlSanitizer';
import { leavesPage } from '@/framework/format/security';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SettingsBackButton, SettingsPageFrame } from '../SettingsSection';
import { settingsT } from '../settingsTexts';
import { resolveWebAddress } from '../webAddress';
import { ConsentVM } from './ConsentVM';
import '@/framework/markdown/Markdown.css';

const TEXT_MARKUP =
  'h1 h2 h3 h4 h5 h6 p div span br hr ul ol li b strong i em u a blockquote code table thead tbody tr th td'.split(' ');

export function ConsentPage({ onClose }: { onClose(): void }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ConsentVM());
  // The plain settingsT is enough here, because the useI18n call above already redraws the page
  // when the language changes.
  const title = settingsT('voiceConsent.pageTitle');

  async function accept() {
    // A failed save answers false and has already been reported by the view model, so the page
    // stays open for another try.
    if (await vm.accept()) onClose();
  }

  return (
    <div className="vz-consent">
      <SettingsBackButton label={settingsT('voiceConsent.back')} onClick={onClose} />
      <SettingsPageFrame title={title}>
        <section className="vz-consent__terms" aria-label={title}>
          {vm.terms === undefined && <Skeleton label={t('base.common.loading')} rows={4} face={0} />}
          {vm.terms === '' && <EmptyState error title={t('base.navRail.voiceNotice.loadFailed')} />}
          {vm.terms && <Terms html={vm.terms} />}
        </section>
        <footer className="vz-consent__footer">
          <Checkbox
            checked={vm.allowsFeedback}
            disabled={vm.isSaving}
            onChange={(allows) => vm.setAllowsFeedback(allows)}
          >
            {t('base.navRail.voiceNotice.feedbackConsent')}
          </Checkbox>
          <VZButton disabled={vm.isSaving} onClick={onClose}>
            {t('base.common.cancel')}
          </VZButton>
          <VZButton variant="primary" disabled={!vm.terms} loading={vm.isSaving} onClick={accept}>
            {t('base.navRail.voiceNotice.accept')}
          </VZButton>
        </footer>
      </SettingsPageFrame>
    </div>
  );
}

function Terms({ html }: { html: string }) {
  const box = useRef<HTMLDivElement>(null);
  // Filled before the browser paints, and only when html changes, so ticking the checkbox doesn't
  // build the terms again.
  useLayoutEffect(() => box.current?.replaceChildren(sanitizeTerms(html)), [html]);
  return <div ref={box} className="vz-markdown" />;
}

/** Text only, with links that leave this window where it is. */
function sanitizeTerms(html: string): DocumentFragment {
  const terms =
    htmlSanitizer.sanitize(html, {
      ALLOWED_TAGS: TEXT_MARKUP,
      ALLOWED_ATTR: ['href'],
      ALLOW_ARIA_ATTR: false,
      ALLOW_DATA_ATTR: false,
      RETURN_DOM_FRAGMENT: true,
    }) ?? new DocumentFragment();
  // The query returns a fixed list, so replacing a link inside the loop doesn't make it skip the
  // next one.
  for (const link of terms.querySelectorAll<HTMLAnchorElement>('a[href]')) {
    const href = resolveWebAddress(link.getAttribute('href') ?? '') ?? '';
    // The sanitizer lets only href through, so target and rel have to be set after it. A link that
    // is turned down, such as one whose address can't be parsed and became empty, gives way to its
    // own child nodes, so its words stay in the text.
    if (leavesPage(href)) Object.assign(link, { href, target: '_blank', rel: 'noopener noreferrer' });
    else link.replaceWith(...link.childNodes);
  }
  return terms;
}

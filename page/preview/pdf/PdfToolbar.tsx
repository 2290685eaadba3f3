/*
 * Draws the bar above a PDF: the sidebar's switch, the page field and the zoom. Page and zoom are
 * read from the view model and changed through its methods, while the sidebar belongs to the
 * owner. The one state kept here is what is being typed into the page field.
 */
import { Minus, PanelLeftClose, PanelLeftOpen, Plus } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PdfVM } from './PdfVM';

interface PdfToolbarProps {
  vm: PdfVM;
  sidebarOpen: boolean;
  onSidebarToggle(): void;
}

/**
 * The percentage is the scale in effect, rounded. The zoomLevel is the choice behind it, a number
 * or "PageWidth", so the fit button can stay pressed while the percentage changes with the panel's
 * width.
 */
export function PdfToolbar({ vm, sidebarOpen, onSidebarToggle }: PdfToolbarProps) {
  const { t } = useI18n();
  return (
    <div className="vz-renderer__bar vz-pdf__bar">
      <IconButton
        icon={sidebarOpen ? <PanelLeftClose /> : <PanelLeftOpen />}
        label={t(`base.filePreview.pdf.${sidebarOpen ? 'hideSidebar' : 'showSidebar'}`)}
        keepFocus
        onClick={onSidebarToggle}
      />
      <PageField vm={vm} />
      <IconButton
        size="sm"
        icon={<Minus data-each-click />}
        label={t('base.filePreview.pdf.zoomOut')}
        keepFocus
        onClick={() => vm.zoom('out')}
      />
      <output className="vz-pdf__scale">{Math.round(vm.scale * 100)}%</output>
      <IconButton
        size="sm"
        icon={<Plus data-each-click />}
        label={t('base.filePreview.pdf.zoomIn')}
        keepFocus
        onClick={() => vm.zoom('in')}
      />
      <VZButton
        size="sm"
        variant="ghost"
        keepFocus
        aria-pressed={vm.zoomLevel === 'PageWidth'}
        onClick={() => vm.zoomTo('PageWidth')}
      >
        {t('base.filePreview.pdf.fitWidth')}
      </VZButton>
    </div>
  );
}

/** Shows the current page, except while something is typed. */
function PageField({ vm }: { vm: PdfVM }) {
  const { t } = useI18n();
  // Undefined while nobody types. An empty string is a field that was cleared, and it stays empty
  // instead of showing the page again.
  const [typed, setTyped] = useState<string>();

  // Enter and leaving the field both end up here. After Enter nothing is typed any more, so the
  // blur that follows doesn't jump again. "5" goes to index 4; an empty field gives NaN and "0"
  // gives -1, which jumpTo ignores, and the field shows the current page again.
  function jump() {
    if (typed !== undefined) vm.jumpTo(Number.parseInt(typed, 10) - 1);
    setTyped(undefined);
  }

  // Focus selects the number, so typing replaces it. The total is a dash until the pages are
  // known.
  return (
    <span className="vz-pdf__page-field">
      <span>{t('base.filePreview.pdf.pagePrefix')}</span>
      <VZInput
        size="sm"
        inputMode="numeric"
        aria-label={t('base.filePreview.pdf.jumpToPage')}
        title={t('base.filePreview.pdf.jumpToPage')}
        value={typed ?? String(vm.currentPage + 1)}
        onChange={setTyped}
        onFocus={(event) => event.target.select()}
        onEnterPress={jump}
        onBlur={jump}
      />
      <span>{t('base.filePreview.pdf.pageTotal', { values: { total: vm.pageCount || '-' } })}</span>
    </span>
  );
}

import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { useI18n } from '@/framework/text/I18nProvider';
import './MarketPage.css';

interface MarketPageProps {
  /** Left out by a page that stands within another one. */
  title?: string;
  /** Stands in the place of the shown title, which then only names the page. */
  heading?: ReactNode;
  /** Beside the title: the search field, a button. */
  head?: ReactNode;
  /** Under it: the categories, the orders. */
  toolbar?: ReactNode;
  children: ReactNode;
}

/** The frame of every page of the markets: a head that stays, and a body that scrolls. */
export function MarketPage({ title, heading, head, toolbar, children }: MarketPageProps) {
  const { t } = useI18n();
  // A row may go with the button that was pressed in it.
  const body = useFocusRescue();
  return (
    <section className="vz-market-page" aria-label={title}>
      {(title || head) && (
        <header className="vz-market-page__head" data-desktop-chrome={title ? 'header' : undefined}>
          {title && (
            <>
              <IconButton
                className="vz-market-page__back"
                icon={<ArrowLeft />}
                label={t('base.common.back')}
                onClick={() => ZERuv.routeRight.popToRoot()}
              />
              {heading ?? <h1 className="vz-market-page__title">{title}</h1>}
            </>
          )}
          {head}
        </header>
      )}
      {toolbar && <div className="vz-market-page__toolbar">{toolbar}</div>}
      <div ref={body} tabIndex={-1} className="vz-market-page__body">
        {children}
      </div>
    </section>
  );
}

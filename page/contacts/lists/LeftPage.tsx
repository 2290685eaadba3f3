import { type ComponentProps, type ReactNode, useEffect } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { VZViewQueueHeader } from '@/framework/viewQueue/VZViewQueueHeader';
import './LeftPage.css';

interface LeftPageProps extends ComponentProps<typeof VZViewQueueHeader> {
  title: string;
  children: ReactNode;
}

/** A page on the left column's stack: a header whose arrow leads back, and a body that takes the rest. */
export function LeftPage({ children, onBack = leave, ...header }: LeftPageProps) {
  const page = useFocusRescue('.vz-rows > [tabindex]');
  // The control that led here is covered now, and can't keep the focus.
  useEffect(() => {
    if (!page.current?.contains(document.activeElement)) page.current?.focus({ preventScroll: true });
  }, [page]);

  return (
    <section ref={page} className="vz-left-page" aria-label={header.title} tabIndex={-1}>
      <VZViewQueueHeader onBack={onBack} {...header} />
      {children}
    </section>
  );
}

function leave(): void {
  ZERuv.routeLeft.pop();
}

/*
 * Shows a root view and the pages pushed over it under one shared header. The route's stack holds
 * what is pushed; its top configuration decides the title, the finish button and whether the
 * header button goes back or closes. Going back first passes through a leave step, which is handed
 * the actual pop or close as a callback.
 */
import { ArrowLeft, X } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { classNames } from '../controls/classNames';
import { IconButton } from '../controls/IconButton';
import { useFocusRescue } from '../controls/useFocusRescue';
import { rightPane } from '../leaving/places';
import { useI18n } from '../text/I18nProvider';
import { FinishButton } from './FinishButton';
import { RouteContext } from './routeContext';
import { VZViewQueue } from './VZViewQueue';
import './headers.css';

interface RoutePageProps<Data> {
  title?: ReactNode;
  onClose?: () => void;
  className?: string;
  /** Draws the root view, which pushes further views on the context it is given. */
  render: (context: RouteContext<Data>) => ReactNode;
}

/** A drill-down panel with a header of its own. It fills its container, which must have a height. */
export function RoutePage<Data = unknown>({ title, onClose, className, render }: RoutePageProps<Data>) {
  const { t } = useI18n();
  // Kept in state so that the stack survives redraws; a new context would lose the pushed pages.
  const [route] = useState(() => new RouteContext<Data>());
  // React compares these snapshots by identity, so `topConfig` must answer the same object until
  // the top changes. It is undefined at the root.
  const pushed = useSyncExternalStore(route.stack.subscribe, route.topConfig);

  // The control that led to a page is covered by it, and can't keep the focus.
  const back = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => {
    const focused = document.activeElement;
    // Focus on the body or inside an inert part would leave the keyboard nowhere useful. Focus
    // that already sits elsewhere, such as in a field of the new page, is left alone.
    if (pushed && (focused === document.body || focused?.closest('[inert]'))) back.current?.focus();
  }, [pushed]);
  const panel = useFocusRescue(back);

  function goBack() {
    const leave = () => {
      if (!pushed) onClose?.();
      else if (pushed === route.topConfig()) route.pop();
    };
    (route.stack.place ?? rightPane).leave(leave);
  }

  return (
    <div ref={panel} className={classNames('vz-route', className)}>
      <div className="vz-route-header" data-desktop-chrome="header">
        <IconButton
          ref={back}
          tooltip={false}
          className={classNames(pushed && 'vz-state-back')}
          icon={pushed ? <ArrowLeft /> : <X />}
          label={t(pushed ? 'base.common.back' : 'base.common.close')}
          onClick={goBack}
        />
        <div className={classNames('vz-route-header__title', pushed && 'vz-route-header__title--pushed')}>
          {pushed ? pushed.title : title}
        </div>
        {pushed?.showFinishButton && (
          <FinishButton
            state={route.finishButton}
            className={pushed.finishButtonClassName}
            onFinish={pushed.onFinish}
          />
        )}
      </div>
      <div className="vz-route-box">
        <div className="vz-route-content">
          <VZViewQueue stack={route.stack}>{render(route)}</VZViewQueue>
        </div>
      </div>
    </div>
  );
}

/*
 * Puts a card's imperative drawing into a div that React leaves empty. Once the late renderer is
 * there, a layout effect takes a `LiveCard` for the message, shows it in the div and sends its
 * actions to `runCardAction` together with the card's own form. The component listens to that
 * form, so its `submitting` and `error` appear around the drawing. Until the renderer comes, or
 * when it throws, the plain text is shown instead.
 */
import { type MouseEvent, type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Tag } from '@/framework/controls/Tag';
import { lateCode } from '@/framework/late/lateCode';
import { useLateCode } from '@/framework/late/useLateCode';
import { useI18n } from '@/framework/text/I18nProvider';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { useListener } from '@/framework/viewModel/useViewModel';
import { isAgentProgressCard } from '@/im/conversation/changes/progressCard';
import type { CellProps } from '@/messages/contracts';
import { type CardToDraw, KILN_RENDER_PROFILE } from './decideCardBody';
import type { CardAction } from './drawing/renderZunoCard';
import { LiveCard } from './liveCards';
import { runCardAction } from './runCardAction';

export const cardRenderer = lateCode(() => import('./drawing/renderZunoCard'));
/**
 * `useListener` has to run on each render, also before there is a card, so this idle listener
 * takes the place of the missing form.
 */
const NO_FORM = new ProviderListener();

interface CardMountProps extends CellProps {
  body: CardToDraw;
  /** Stands in while the renderer is long in coming, and for a card that it can't draw. */
  plain: ReactNode;
}

/** Holds the renderer's drawing, which is none of React's: only another card makes a new one. */
export function CardMount({ body, plain, ...cell }: CardMountProps) {
  const { t, locale } = useI18n();
  const mount = useRef<HTMLDivElement>(null);
  const renderer = useLateCode(cardRenderer);
  const [live, setLive] = useState<LiveCard>();
  const [undrawable, setUndrawable] = useState(false);
  useListener(live?.form ?? NO_FORM);

  // An effect event reads the newest message and body without making them dependencies. Undefined
  // means either that the renderer isn't there yet or that it threw; the layout effect tells the
  // two apart by looking at `renderer`.
  const take = useEffectEvent((): LiveCard | undefined => {
    try {
      return renderer && LiveCard.take(cell.message, body, renderer.renderZunoCard);
    } catch (error) {
      console.warn('[interactive-card] a card could not be drawn', error);
      return undefined;
    }
  });
  // The card comes as an argument because `live` is still the earlier state when the effect hands
  // out this callback. An action thus reaches the form of the drawing it was pressed in.
  const run = useEffectEvent((action: CardAction, card: LiveCard) => runCardAction(action, card.form, cell));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key and the locale stand for all that a drawing is made from
  useLayoutEffect(() => {
    const card = take();
    setLive(card);
    // Without the check for `renderer`, a card that is merely waiting would count as undrawable,
    // and its plain text would appear twice.
    setUndrawable(Boolean(renderer && !card));
    if (!card || !mount.current) return;
    card.showIn(mount.current, (action) => run(action, card));
    // Runs before the next take and on unmount. An edit that leaves `drawingKey` as it was doesn't
    // get here, so the drawing stays in place.
    return () => card.release();
  }, [renderer, body.drawingKey, locale]);

  const isProgress = isAgentProgressCard(body.card);
  const fallbackFinalized = isProgress && cell.message.localFallbackApplied;
  const tableCopyLabel = t('base.message.interactiveCard.copyTable');
  // Kept apart from the effect above: a progress card that becomes finalized, or a changed label,
  // alters the present drawing and doesn't take another.
  useLayoutEffect(
    () => live?.drawing.enhance({ tableCopyLabel, fallbackFinalized }),
    [live, tableCopyLabel, fallbackFinalized],
  );

  const isKiln = body.renderProfile === KILN_RENDER_PROFILE;
  const { submitting = false, error } = live?.form ?? {};
  return (
    <>
      {fallbackFinalized && (
        <p className="vz-interactive-card__status" role="status">
          {t('base.message.interactiveCard.fallbackFinalized')}
          <Tag tone="warning">{t('base.message.interactiveCard.fallbackTag')}</Tag>
        </p>
      )}
      {!renderer && (
        <div className="vz-interactive-card__awaited" data-awaits-code>
          {plain}
        </div>
      )}
      {undrawable && plain}
      <div
        ref={mount}
        className={classNames(
          'vz-interactive-card__mount',
          isKiln ? 'vz-interactive-card-kiln zuno-card-profile' : 'vz-interactive-card-sdk',
          isProgress && 'vz-interactive-card-sdk--agent-progress',
          fallbackFinalized && 'vz-interactive-card-sdk--fallback-finalized',
          submitting && 'vz-interactive-card-sdk--submitting',
          !body.interactive && 'vz-interactive-card-sdk--readonly',
        )}
        // Its authors design for one ground, whatever the reader's theme.
        data-theme={isKiln ? 'light' : undefined}
        aria-busy={submitting || undefined}
        onContextMenuCapture={keepFieldMenu}
      />
      {error && (
        <p className="vz-interactive-card__error" role="alert">
          {t(`base.message.interactiveCard.${error}`)}
        </p>
      )}
    </>
  );
}

/** In a field a right click is for pasting, so the message's menu must not take the place of the browser's. */
function keepFieldMenu(event: MouseEvent): void {
  // Stopping in the capture phase keeps the event from handlers further in and from the bubbling
  // ones of the message around it. The default action isn't prevented, so the browser still opens
  // its own menu. Read-only fields don't match `:read-write`.
  if (event.target instanceof Element && event.target.matches(':read-write')) event.stopPropagation();
}

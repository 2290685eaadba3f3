/*
 * Draws the one screen that GateVM names. Except for the sign-in, each kind waits for code that is
 * downloaded on demand, and the state of that download decides whether the screen, a retry page or
 * the previous view is shown. An approval raised over the main window is drawn in a second layer,
 * while the ground below stays mounted but inert.
 */
import { type ReactNode, useEffect, useRef, useSyncExternalStore } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { usePage } from '@/framework/controls/usePage';
import { LoadFailure } from '@/framework/late/LoadFailure';
import type { LateCode } from '@/framework/late/lateCode';
import { useLateCode } from '@/framework/late/useLateCode';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Screen } from './chooseScreen';
import { GateVM } from './GateVM';
import { joinScreens, mainWindow, sessionWork } from './lateScreens';
import './AppLayout.css';

/** The root gate. While a screen downloads, the one before it stays. */
export function AppLayout() {
  const { t } = useI18n();
  // The gate's choice depends on the session, so a change there has to redraw this component too.
  useViewModel(() => ZERuv.shared);
  const gate = useViewModel(() => new GateVM());
  const screen = gate.screen();
  const late = codeOf(screen);
  // The sign-in is drawn from the route table, so the join screens that codeOf names for it are
  // not asked for yet.
  useLateCode(late, screen.kind !== 'signIn');
  const { failures } = useSyncExternalStore(late.subscribe, late.getSnapshot);

  function draw(): ReactNode {
    const [MainWindow, JoinScreens] = [mainWindow.current, joinScreens.current];
    switch (screen.kind) {
      case 'signIn':
        return ZERuv.route.get(screen.route) || <div>{t('app.layout.noLoginModule')}</div>;
      case 'standalone':
        return sessionWork.current && screen.view;
      case 'main':
        return MainWindow && <MainWindow />;
      default:
        return (
          JoinScreens && (
            <JoinScreens screen={screen} onJoined={gate.finishSignIn} onDismissApproval={gate.dismissApproval} />
          )
        );
    }
  }

  const shown = useRef<ReactNode>(null);
  // A nullish drawing means that the code has not arrived. Without a failure so far, view stays
  // undefined and the last ground remains.
  const view = draw() ?? (failures > 0 ? <LoadFailure failures={failures} onRetry={late.retry} /> : undefined);
  const isCovered = gate.coversMainWindow && screen.kind === 'approval';
  const frame = useRef<HTMLDivElement>(null);
  const page = usePage(frame, isCovered ? 'main' : screen.kind);
  // While covered, the ground repeats the element drawn last, so React keeps the main window and
  // its state.
  const ground = (!isCovered && view) || shown.current;
  useEffect(() => {
    shown.current = ground;
  });
  return (
    <>
      <div ref={frame} className="vz-gate__ground" inert={isCovered && view !== undefined} {...page}>
        {ground}
      </div>
      {isCovered && <div className="vz-gate__cover">{view}</div>}
    </>
  );
}

function codeOf({ kind }: Screen): LateCode<unknown> {
  if (kind === 'main') return mainWindow;
  // A standalone page brings its own code, but needs the texts of a session.
  return kind === 'standalone' ? sessionWork : joinScreens;
}

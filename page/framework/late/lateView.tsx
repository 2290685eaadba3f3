import { type ComponentType, type ReactNode, useSyncExternalStore } from 'react';
import { LoadFailure, Loading } from './LoadFailure';
import { type LateCode, lateCode } from './lateCode';
import { useLateCode } from './useLateCode';

/**
 * A view that is downloaded when it is first drawn: `lateView(() => import('./X').then((m) => m.X))`. It doesn't
 * suspend, because React holds back what follows a fallback for 300 ms. What is no column, page or section of its own
 * gets `null` for a placeholder.
 */
export function lateView<Props extends object>(download: () => Promise<ComponentType<Props>>, placeholder?: ReactNode) {
  const code = lateCode(download);
  return Object.assign(
    viewOf(code, (View) => View, placeholder),
    { code },
  );
}

/** The same for a view that comes in one download with other code. */
export function viewOf<Code, Props extends object>(
  late: LateCode<Code>,
  pick: (code: Code) => ComponentType<Props>,
  placeholder: ReactNode = <Loading />,
) {
  // biome-ignore lint/correctness/noComponentHookFactories: it is called once, while a module loads or registers
  return function LateView(props: Props) {
    const code = useLateCode(late);
    const View = code && pick(code);
    return View ? <View {...props} /> : <Awaited code={late}>{placeholder}</Awaited>;
  };
}

/** Stands in for code that is not there yet: the children while it is on its way, the failure with Retry after one. */
function Awaited({ code, children }: { code: LateCode<unknown>; children?: ReactNode }) {
  const { failures } = useSyncExternalStore(code.subscribe, code.getSnapshot);
  return failures > 0 ? <LoadFailure onRetry={code.retry} failures={failures} /> : children;
}

import { isValidElement, memo, Suspense, useRef } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { usePage } from '@/framework/controls/usePage';
import { useListener } from '@/framework/viewModel/useViewModel';
import type { MainVM } from './MainVM';

/** The pages of all visited menus. They stay mounted and keep their state; only the current one is displayed. */
export function MainContentLeft({ vm }: { vm: MainVM }) {
  return vm.historyRoutePaths.map((path) => (
    <MenuFrame key={path} path={path} isCurrent={path === vm.currentMenus?.routePath} />
  ));
}

function MenuFrame({ path, isCurrent }: { path: string; isCurrent: boolean }) {
  const frame = useRef<HTMLDivElement>(null);
  const page = usePage(frame, isCurrent);
  return (
    <div
      ref={frame}
      className="vz-main__page"
      data-page-id={path}
      style={{ display: isCurrent ? 'block' : 'none' }}
      {...page}
    >
      <MenuPage path={path} />
    </div>
  );
}

/** The rail is drawn again for every message; a page only when the application's own state changes. */
const MenuPage = memo(function MenuPage({ path }: { path: string }) {
  useListener(ZERuv.shared);
  const page = ZERuv.route.get(path);
  return (
    <ErrorBoundary>
      <Suspense>{isValidElement(page) && page}</Suspense>
    </ErrorBoundary>
  );
});

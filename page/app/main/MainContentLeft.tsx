import { isValidElement, memo, Suspense } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { useListener } from '@/framework/viewModel/useViewModel';
import type { MainVM } from './MainVM';

/** The pages of all visited menus. They stay mounted and keep their state; only the current one is displayed. */
export function MainContentLeft({ vm }: { vm: MainVM }) {
  return vm.historyRoutePaths.map((path) => (
    <div
      key={path}
      className="vz-main__page"
      data-page-id={path}
      style={{ display: path === vm.currentMenus?.routePath ? 'block' : 'none' }}
    >
      <MenuPage path={path} />
    </div>
  ));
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

// The feature's screens, for the module and the panel beside a chat. None is downloaded before it is drawn.
import { lateView } from '@/framework/late/lateView';

/**
 * The import stands inside a function, so creating this constant requests nothing. The then step
 * picks the named export out of the module, so lateView receives the component and not the module.
 * An export renamed in its own module has to be renamed here as well. The same holds for the
 * screens below.
 */
export const SummaryListPage = lateView(() => import('./list/SummaryListPage').then((code) => code.SummaryListPage));

export const SummaryDetailPage = lateView(() =>
  import('../detail/SummaryDetailPage').then((code) => code.SummaryDetailPage),
);

export const SummaryWorkbenchCreateEntry = lateView(() =>
  import('../workbench/SummaryWorkbenchCreateEntry').then((code) => code.SummaryWorkbenchCreateEntry),
);

export const SummaryShareDetailPage = lateView(() =>
  import('./share/SummaryShareDetailPage').then((code) => code.SummaryShareDetailPage),
);

export const SummarySharePreviewFeature = lateView(() =>
  import('./share/SummarySharePreviewFeature').then((code) => code.SummarySharePreviewFeature),
);

export const ScheduleListPage = lateView(() =>
  import('../schedule/ScheduleListPage').then((code) => code.ScheduleListPage),
);

export const SummaryConfirmPage = lateView(() =>
  import('../confirm/SummaryConfirmPage').then((code) => code.SummaryConfirmPage),
);

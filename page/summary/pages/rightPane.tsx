// How the feature's pages open each other. They go by way of their routes, since they would import each other in a circle.
import { Fragment, type ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import type { SummaryTaskId, SummaryTaskReference } from '../service/records';

/** What a page may tell the one that it opens. */
export interface CreationOptions {
  source: 'summary_home' | 'summary_list' | 'detail_optimize';
  derivedFromTask?: SummaryTaskReference;
  /** For a space without the workbench. */
  legacyInitialMode?: 'normal' | 'agent';
}

let opened = 0;

/** Puts a page into the right pane, alone and afresh, even in the place of one of its kind. */
export function putSummaryPage(page: ReactNode): void {
  opened++;
  ZERuv.routeRight.replaceToRoot(<Fragment key={opened}>{page}</Fragment>);
}

/** The same, after a question when that would cost a conversation its unsent attachments. */
function showSummaryPage(page: ReactNode): void {
  ZERuv.endpoints.leaveConversation(() => putSummaryPage(page));
}

export function openSummaryTask(taskId: SummaryTaskId): void {
  showSummaryPage(ZERuv.route.get('/summary/detail', { taskId }));
}

export function openSummaryCreation(options: CreationOptions): void {
  showSummaryPage(ZERuv.route.get('/summary/create', options));
}

/*
 * Offers the file preview pane to the app under 'preview'; its code is imported late, not at
 * registration.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';

const FilePreviewPane = lateView(() => import('./panel/FilePreviewPane').then((m) => m.FilePreviewPane));

export function registerPreview(): void {
  ZERuv.endpoints.registerFilePreviewPane('preview', (param) => <FilePreviewPane {...param} />);
}

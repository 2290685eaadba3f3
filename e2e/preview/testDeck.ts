// No extension leads to the presentation renderer, so the journey builds a page in which one does.
import type { AppModule } from '@/framework/app/appModule';
import { PptRenderer } from '@/preview/presentation/PptRenderer';
import { fileRendererRegistry } from '@/preview/registry';

export const testDeck: AppModule = {
  id: () => 'TestDeck',
  init: () =>
    fileRendererRegistry.register({ type: 'text', extensions: ['deck'], renderer: PptRenderer, needsFetch: true }),
};

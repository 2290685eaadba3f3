/*
 * Wraps each dialog in `lateDialog` around a dynamic `import()`, from which `then` picks the one
 * named export. A static import of the same module by a list would load its code with the list
 * again.
 */
import { lateDialog } from '@/framework/late/lateDialog';

// The lists do without what these bring.

export const ExpertDetailModal = lateDialog(() =>
  import('../detail/ExpertDetailModal').then((code) => code.ExpertDetailModal),
);
export const ExpertAddToSkeinModal = lateDialog(() =>
  import('../dialogs/ExpertAddToSkeinModal').then((code) => code.ExpertAddToSkeinModal),
);
export const ExpertEditModal = lateDialog(() =>
  import('../dialogs/ExpertEditModal').then((code) => code.ExpertEditModal),
);
export const ReviewSubmitModal = lateDialog(() =>
  import('../../submission/ReviewSubmitModal').then((code) => code.ReviewSubmitModal),
);
export const ExpertBotPublishModal = lateDialog(() =>
  import('../../prompts/ExpertBotPublishModal').then((code) => code.ExpertBotPublishModal),
);

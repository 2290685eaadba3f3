import { lateDialog } from '@/framework/late/lateDialog';

// They bring the Markdown, the forms and the crop code, which the lists do without.

export const SkillDetailModal = lateDialog(() =>
  import('./detail/SkillDetailModal').then((code) => code.SkillDetailModal),
);
export const InstallPromptModal = lateDialog(() =>
  import('../prompts/InstallPromptModal').then((code) => code.InstallPromptModal),
);
export const BotPublishModal = lateDialog(() =>
  import('../prompts/BotPublishModal').then((code) => code.BotPublishModal),
);
export const NewSkillModal = lateDialog(() => import('./form/NewSkillModal').then((code) => code.NewSkillModal));
export const EditSkillModal = lateDialog(() => import('./form/EditSkillModal').then((code) => code.EditSkillModal));

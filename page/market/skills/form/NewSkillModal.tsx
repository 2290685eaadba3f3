import type { Skill, SkillCategory } from '../../records/skills';
import { CreateSkillDialog } from './CreateSkillDialog';
import { NewVersionDialog } from './NewVersionDialog';

export interface NewSkillModalProps {
  categories: readonly SkillCategory[];
  /** A skill that the organization sees: the dialog then offers a new version of it. */
  reviewSkill?: Skill;
  /** Something was saved, though the dialog stays open: the publication failed. */
  onStored(): void;
  /** All is done, and this tells so. It may come after the dialog was closed. */
  onCreated(notice: string): void;
  onClose(): void;
}

/** Publishes an uploaded skill package. Mount it for one opening. */
export function NewSkillModal({ reviewSkill, ...props }: NewSkillModalProps) {
  return reviewSkill ? <NewVersionDialog skill={reviewSkill} {...props} /> : <CreateSkillDialog {...props} />;
}

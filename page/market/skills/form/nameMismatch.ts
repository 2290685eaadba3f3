import { t } from '@/framework/text/i18n';
import type { Skill } from '../../records/skills';

/** A skill keeps its English name for life: agents know it by that. */
export function nameMismatch({ name: expected }: Pick<Skill, 'name'>, actual: string): string | undefined {
  if (actual === expected) return undefined;
  return t('skillMarket.upload.nameMismatch', { values: { expected, actual } });
}

import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';

const ICONS = { success: CircleCheck, info: Info, warning: TriangleAlert, error: CircleAlert };
const COLORS = {
  success: 'var(--vz-color-success)',
  info: 'var(--vz-color-info)',
  warning: 'var(--vz-color-warning)',
  error: 'var(--vz-color-danger)',
};

export type Tone = keyof typeof ICONS;

/** Each tone has a shape of its own, so that colour alone never carries the meaning. */
export function ToneIcon({ tone, size }: { tone: Tone; size: number }) {
  const Icon = ICONS[tone];
  return <Icon size={size} style={{ color: COLORS[tone] }} />;
}

/*
 * Shows a tool count as an icon and a number, with the translated text as both tooltip and
 * accessible name, because the bare number doesn't say what it counts.
 */
import { Wrench } from 'lucide-react';
import { useI18n } from '@/framework/text/I18nProvider';
import './ToolCount.css';

/** How many tools a connector brings. */
export function ToolCount({ count }: { count: number }) {
  const { t } = useI18n();
  const text = t('mcp.card.toolCount', { values: { count } });
  return (
    <span role="img" className="vz-tool-count" aria-label={text} title={text}>
      <Wrench size={12} aria-hidden />
      {count}
    </span>
  );
}

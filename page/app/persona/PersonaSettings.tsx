/*
 * Owns the view model of the persona list and draws the list on a route page. Given a route
 * context, it uses the page already there; otherwise it wraps the list in a `RoutePage`, which
 * supplies the context.
 */
import { PersonaSettingsVM } from '@/contacts/persona/PersonaSettingsVM';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { RoutePage } from '@/framework/viewQueue/RoutePage';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import { PersonaListBody } from './PersonaListBody';
import './persona.css';

interface PersonaSettingsProps {
  /** The route page that this view was pushed on. Without one it brings its own. */
  routeContext?: RouteContext;
  /**
   * Takes effect just when the view brings its own page.
   */
  onClose?: () => void;
}

export function PersonaSettings({ routeContext, onClose }: PersonaSettingsProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new PersonaSettingsVM());
  const list = (context: RouteContext) => <PersonaListBody vm={vm} routeContext={context} />;
  if (routeContext) return list(routeContext);
  return <RoutePage title={t('base.persona.title')} onClose={onClose} render={list} />;
}

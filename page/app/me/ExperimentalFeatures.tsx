/*
 * Builds a list of one row whose click pushes the persona settings onto the route that the list
 * itself was given. One translated title serves both as the row's label and as the title of the
 * pushed page.
 */
import { ChevronRight } from 'lucide-react';
import { ListItem } from '@/framework/controls/ListItem';
import { Sections } from '@/framework/controls/Sections';
import { Row, SectionRecord } from '@/framework/registry/sectionManager';
import { useI18n } from '@/framework/text/I18nProvider';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import { PersonaSettings } from '../persona/PersonaSettings';

/** The page that lab mode adds to the Me panel. */
export function ExperimentalFeatures({ routeContext }: { routeContext: RouteContext }) {
  const { t } = useI18n();
  const title = t('base.persona.title');
  // The pushed page gets the same route context, so it works on the same stack of pages.
  const onClick = () => routeContext.push(<PersonaSettings routeContext={routeContext} />, { title });
  const personas = new Row({
    cell: ListItem,
    properties: { title, subTitle: <ChevronRight size={16} className="vz-me-chevron" />, onClick },
  });
  return <Sections sections={[new SectionRecord({ rows: [personas] })]} />;
}

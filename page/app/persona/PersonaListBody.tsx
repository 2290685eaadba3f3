/*
 * Lists the user's persona grants as cards and opens the pages to create or edit one. The list
 * comes from the shared view model, and the pages go onto the given route context. Editors report
 * back through callbacks that reload the grants, while a finished create form hands its new grant
 * on to an editor.
 */
import { Drama } from 'lucide-react';
import type { OboGrant } from '@/contacts/persona/oboService';
import type { PersonaSettingsVM } from '@/contacts/persona/PersonaSettingsVM';
import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import type { RouteContext, RouteContextConfig } from '@/framework/viewQueue/routeContext';
import { PersonaCard } from './PersonaCard';
import { PersonaCreate } from './PersonaCreate';
import { PersonaEdit } from './PersonaEdit';
import { PersonaLoading } from './PersonaLoading';

export function PersonaListBody({ vm, routeContext }: { vm: PersonaSettingsVM; routeContext: RouteContext }) {
  const { t } = useI18n();
  useListener(vm);
  // Inactive cards are dimmed just while some other grant is active. With none active, the whole
  // list is drawn normally.
  const someIsActive = vm.grants.some((grant) => grant.active);

  // An answer may come after the user has left its page. Each page has a config of its own, by which it is known.
  const pageConfig = (): RouteContextConfig => ({ title: t('base.persona.title') });
  // Compares by identity, since the pages have equal titles. Each opener must therefore call
  // `pageConfig` once and push that same object.
  const isOnTop = (page: RouteContextConfig) => routeContext.topConfig() === page;

  function showEditor(how: 'push' | 'replace', grant: OboGrant) {
    const page = pageConfig();
    const reload = () => void vm.reloadGrants();
    const onDeleted = () => {
      // A pop without this check would close whatever page the user has opened since. The reload
      // is due in either case, because the grant is gone.
      if (isOnTop(page)) routeContext.pop();
      reload();
    };
    routeContext[how](<PersonaEdit grant={grant} onChange={reload} onDeleted={onDeleted} />, page);
  }

  function showCreateForm() {
    const page = pageConfig();
    // Replaces the form, so that going back from the editor does not lead to a form already sent.
    // If the user has left it, no editor opens.
    const onCreated = (grant: OboGrant) => isOnTop(page) && showEditor('replace', grant);
    routeContext.push(<PersonaCreate vm={vm} onCreated={onCreated} />, page);
  }

  return (
    <div className="vz-persona">
      <div className="vz-persona__bar">
        {!vm.isBackendMissing && !vm.loadError && (
          <VZButton disabled={vm.loading} onClick={showCreateForm}>
            {t('base.persona.create.addButton')}
          </VZButton>
        )}
        {vm.loading && <PersonaLoading />}
      </div>
      {!vm.loading && vm.grants.length === 0 && <WhyNoPersonas vm={vm} />}
      <ul className="vz-persona__list">
        {vm.grants.map((grant) => (
          <PersonaCard
            key={grant.id}
            grant={grant}
            dimmed={someIsActive && !grant.active}
            onClick={() => showEditor('push', grant)}
            onToggle={(active) => void vm.updateGrant(grant.id, { active })}
          />
        ))}
      </ul>
    </div>
  );
}

/**
 * Expects an empty list that is not loading. A failed load is told first and offers a retry; a
 * missing backend offers none, as loading again would not help there.
 */
function WhyNoPersonas({ vm }: { vm: PersonaSettingsVM }) {
  const { t } = useI18n();
  if (vm.loadError) {
    const retry = <VZButton onClick={() => void vm.loadGrants()}>{t('base.persona.reload')}</VZButton>;
    return <EmptyState error title={t('base.persona.loadFailed')} action={retry} />;
  }
  return (
    <EmptyState
      icon={<Drama />}
      title={t(vm.isBackendMissing ? 'base.persona.backendComingSoon' : 'base.persona.empty')}
      description={t(vm.isBackendMissing ? 'base.persona.stayTuned' : 'base.persona.create.startHint')}
    />
  );
}

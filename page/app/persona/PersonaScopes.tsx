/*
 * Lists the conversations that are exceptions to a persona's global switch, each with a button to
 * remove it. The view model supplies the scopes, and its `isGlobal` decides whether they read as
 * exclusions or inclusions. Removing one goes straight to the view model, without the editor's
 * save button.
 */
import type { PersonaEditVM } from '@/contacts/persona/PersonaEditVM';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { PersonaLoading } from './PersonaLoading';

/**
 * Both sets have the same keys, so the view can pick one and use it throughout. `as const` keeps
 * the text keys as literal types.
 */
const TEXTS = {
  exclusions: {
    title: 'base.persona.edit.excludedConversations',
    empty: 'base.persona.edit.emptyExcluded',
    remove: 'base.persona.edit.restoreReply',
  },
  inclusions: {
    title: 'base.persona.edit.enabledConversations',
    empty: 'base.persona.edit.emptyEnabled',
    remove: 'base.persona.edit.stopReply',
  },
} as const;

/** The conversations in which a persona does the opposite of what its global switch says. */
export function PersonaScopes({ vm }: { vm: PersonaEditVM }) {
  const { t } = useI18n();
  const scopes = vm.effectiveScopes;
  // With the global switch on, the listed conversations are those without replies, and removing
  // one restores them. With it off, removing one stops them.
  const texts = vm.isGlobal ? TEXTS.exclusions : TEXTS.inclusions;

  // The order matters: a missing backend or a failed load also can leave the list empty, and must
  // not read as "no conversations".
  function note(): string | undefined {
    if (vm.isBackendMissing) return t('base.persona.backendComingSoon');
    if (vm.loadError) return t('base.persona.edit.loadFailed');
    return scopes.length === 0 ? t(texts.empty) : undefined;
  }

  return (
    <div className="vz-section">
      <h3 className="vz-section-title">{t(texts.title, { values: { count: scopes.length } })}</h3>
      <div className="vz-persona-edit__note">{vm.loading ? <PersonaLoading /> : note()}</div>
      {scopes.map(({ id, channel_id, channel_type }) => (
        <div key={id} className="vz-list-item">
          <span className="vz-persona-edit__scope">
            {t(channel_type === CHANNEL_TYPE_GROUP ? 'base.persona.groupChat' : 'base.persona.directChat')} ·{' '}
            {channel_id}
          </span>
          <VZButton size="sm" onClick={() => void vm.removeScope(id)}>
            {t(texts.remove)}
          </VZButton>
        </div>
      ))}
    </div>
  );
}

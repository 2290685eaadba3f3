/*
 * Renders the step that says how a server is reached and which tools it offers. The transport in
 * the draft decides between an address and a command, and likewise between headers and environment
 * variables in the part that can be folded away. Changing it edits that one member, so what was
 * typed for the other kind is still there after switching back. Tools are typed by hand or fetched
 * through the view model's probe, and both ways end in the same list of the draft.
 */
import { ChevronRight } from 'lucide-react';
import { Field } from '@/framework/controls/Field';
import { Select } from '@/framework/controls/Select';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';
import { RequiredLabel } from '../../parts/VersionFields';
import { isRemote, TRANSPORTS } from '../transport';
import type { ConnectorFormVM } from './ConnectorFormVM';
import { MAXLEN } from './connectorDraft';
import { FormSection } from './FormSection';
import { KvEditor } from './KvEditor';
import { ListEditor } from './ListEditor';

export function ConnectionStep({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  const { draft } = vm;
  // The folded state lives in the view model because restoring a form or importing a configuration
  // can open this part too. Folding only takes the rows off the screen; they remain in the draft
  // and are saved with it.
  return (
    <>
      <FormSection title={t('mcp.create.sectionConnect')} description={t('mcp.create.sectionConnectDesc')}>
        <Field label={t('mcp.create.transportLabel')}>
          <Select
            options={TRANSPORTS.map((value) => ({ value, label: t(`mcp.create.transport.${value}`) }))}
            value={draft.transport}
            onChange={(transport) => vm.edit({ transport })}
          />
        </Field>
        {isRemote(draft.transport) ? (
          <Field label={<RequiredLabel>{t('mcp.create.url')}</RequiredLabel>}>
            <VZInput
              required
              value={draft.url}
              maxLength={MAXLEN.url}
              placeholder={t('mcp.create.urlPlaceholder')}
              onChange={(url) => vm.edit({ url })}
            />
          </Field>
        ) : (
          <LocalServer vm={vm} />
        )}
        <VZButton
          size="sm"
          variant="ghost"
          className="vz-connector-form__advanced"
          icon={<ChevronRight />}
          aria-expanded={vm.isAdvancedOpen}
          onClick={vm.toggleAdvanced}
        >
          {t(vm.isAdvancedOpen ? 'mcp.create.advancedHide' : 'mcp.create.advancedShow')}
        </VZButton>
        {vm.isAdvancedOpen && <Entries vm={vm} />}
      </FormSection>
      <Tools vm={vm} />
    </>
  );
}

/**
 * The arguments stay one text in the draft, exactly as typed, so a half-finished line isn't
 * reshaped under the cursor.
 */
function LocalServer({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  return (
    <>
      <Field label={<RequiredLabel>{t('mcp.create.command')}</RequiredLabel>}>
        <VZInput
          required
          value={vm.draft.command}
          maxLength={MAXLEN.command}
          placeholder={t('mcp.create.commandPlaceholder')}
          onChange={(command) => vm.edit({ command })}
        />
      </Field>
      <Field label={t('mcp.create.args')} hint={t('mcp.create.argsHint')}>
        <VZTextArea
          value={vm.draft.argsText}
          placeholder={t('mcp.create.argsPlaceholder')}
          onChange={(argsText) => vm.edit({ argsText })}
        />
      </Field>
    </>
  );
}

/** A remote server gets headers, a local one an environment. The rows of the other kind are kept. */
function Entries({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  const userSupplied = t('mcp.create.kvUserSuppliedToggle');
  const { draft } = vm;
  // Title, hint and editor are chosen together so that they can't get out of step. The two editors
  // appear in the same place, and their different keys make React mount a new one when the kind
  // changes. Without them, any state inside the editor would pass from the headers to the
  // variables.
  const [title, hint, editor] = isRemote(draft.transport)
    ? [
        t('mcp.create.headers'),
        t('mcp.create.headersHint'),
        <KvEditor
          key="headers"
          rows={draft.headerRows}
          onChange={(headerRows) => vm.edit({ headerRows })}
          texts={{
            key: t('mcp.create.headerKeyPlaceholder'),
            value: t('mcp.create.headerValuePlaceholder'),
            add: t('mcp.create.headerAdd'),
            remove: t('mcp.create.headerRemove'),
            userSupplied,
          }}
        />,
      ]
    : [
        t('mcp.create.env'),
        t('mcp.create.envHint'),
        <KvEditor
          key="env"
          rows={draft.envRows}
          onChange={(envRows) => vm.edit({ envRows })}
          texts={{
            key: t('mcp.create.envKeyPlaceholder'),
            value: t('mcp.create.envValuePlaceholder'),
            add: t('mcp.create.envAdd'),
            remove: t('mcp.create.envRemove'),
            userSupplied,
          }}
        />,
      ];
  return (
    <fieldset className="vz-connector-form__entries">
      <legend>{title}</legend>
      <p>{hint}</p>
      {editor}
    </fieldset>
  );
}

/**
 * A successful probe puts the server's tools in the place of the whole list, including rows typed
 * by hand. A failed one leaves the list as it was.
 */
function Tools({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  // The probe sends the draft as it is now, so it needs no save first.
  const probe = (
    <VZButton size="sm" loading={vm.isProbing} onClick={vm.probe}>
      {t('mcp.create.probe')}
    </VZButton>
  );
  // Each input hands back a whole tool, so the old one is spread first; otherwise typing a name
  // would lose the description. The description's limit is the one that the probe's notice about
  // shortened texts names.
  return (
    <ListEditor
      title={t('mcp.create.sectionTools')}
      description={t('mcp.create.sectionToolsDesc')}
      items={vm.draft.tools}
      blank={{ name: '', description: '' }}
      addText={t('mcp.create.toolAdd')}
      removeText={t('mcp.create.toolRemove')}
      emptyText={t('mcp.create.toolsEmpty')}
      action={probe}
      hint={t('mcp.create.toolsHint')}
      onChange={(tools) => vm.edit({ tools })}
    >
      {(tool, change) => (
        <>
          <VZInput
            value={tool.name}
            maxLength={MAXLEN.toolName}
            placeholder={t('mcp.create.toolNamePlaceholder')}
            onChange={(name) => change({ ...tool, name })}
          />
          <VZInput
            value={tool.description}
            maxLength={MAXLEN.text}
            placeholder={t('mcp.create.toolDescPlaceholder')}
            onChange={(description) => change({ ...tool, description })}
          />
        </>
      )}
    </ListEditor>
  );
}

/*
 * Takes a pasted configuration, shows what parsing it yields, and lets the user format it or apply
 * it to the draft. An error hides the warnings and rules out applying.
 */
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ConnectorFormVM } from './ConnectorFormVM';
import { planImport } from './connectorDraft';

/**
 * Serves as both minimum and maximum, so the field keeps its height however long the paste is.
 */
const ROWS = 10;

/** Starts a connector from a configuration that the user has already. */
export function ImportPanel({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  const { text, result, setText, format } = vm.pasted;
  // Runs the plan just for its count. A paste that offers only a URL counts 0 when the draft has
  // one already, and then there is nothing to apply. Blank text has no result at all.
  const fills = result && !result.error && planImport(vm.draft, result.fields).count > 0;
  return (
    <div className="vz-connector-form__import">
      <p>{t('mcp.create.import.desc')}</p>
      <VZTextArea
        aria-label={t('mcp.create.modeJson')}
        minRows={ROWS}
        maxRows={ROWS}
        spellCheck={false}
        value={text}
        placeholder={t('mcp.create.import.placeholder')}
        onChange={setText}
      />
      {result?.error && <Notice tone="error">{t(result.error)}</Notice>}
      {!result?.error &&
        result?.warnings.map((key) => (
          <Notice key={key} tone="warning">
            {t(key)}
          </Notice>
        ))}
      <div className="vz-connector-form__deeds">
        <VZButton disabled={!result} onClick={format}>
          {t('mcp.create.import.format')}
        </VZButton>
        <VZButton variant="primary" disabled={!fills} onClick={vm.applyImport}>
          {t('mcp.create.import.apply')}
        </VZButton>
      </div>
    </div>
  );
}

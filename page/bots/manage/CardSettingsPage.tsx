/*
 * Shows a bot's card settings as a read-only master status followed by one switch per row. The
 * page keeps no settings of its own: it renders from the view model's snapshot, and the switch and
 * the reset link call back into the model, whose notifications redraw the page. A load error
 * replaces the whole page, whereas a write error appears as a notice above rows that stay usable.
 */
import { Lock, SlidersHorizontal } from 'lucide-react';
import { useRef } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Notice } from '@/framework/controls/Notice';
import { Spinner } from '@/framework/controls/Spinner';
import { Switch } from '@/framework/controls/Switch';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import type { BotCardSettingsVM } from './BotCardSettingsVM';
import { ComingSoon, LoadFailed, PageLoading } from './pageStates';
import { writeErrorMessage } from './settingErrors';
import type { CardSettingRow } from './settingRows';

/**
 * Turns a row's source into the ending of its translation key; 'global' and 'default' share one
 * text. A source that isn't listed gives undefined, and the row then names no source.
 */
const SOURCE_TEXTS = new Map<string, 'sourceBot' | 'sourceDefault' | 'sourceEnv'>([
  ['bot', 'sourceBot'],
  ['global', 'sourceDefault'],
  ['default', 'sourceDefault'],
  ['env', 'sourceEnv'],
]);

export function CardSettingsPage({ vm }: { vm: BotCardSettingsVM }) {
  const { t } = useI18n();
  useListener(vm);
  const { masterEnabled, rows } = vm.snapshot();
  const failure = vm.loadError?.kind;

  // Only a load with nothing to show yet takes over the page. During a later reload the rows stay
  // in view, and with them the focus and any change on its way.
  if (vm.loading && !vm.hasData) return <PageLoading />;
  if (failure === 'backendMissing') return <ComingSoon title={t('base.botManage.cardSettings.backendComingSoon')} />;
  // Both kinds double as the last part of the translation key, so a further kind added here needs
  // a text of the same name.
  if (failure === 'unsupported' || failure === 'forbidden') {
    return <EmptyState icon={<Lock />} title={t(`base.botManage.cardSettings.${failure}`)} />;
  }
  // Catches the remaining kinds, 'unknown' among them. The function is passed on without its
  // object, so reload has to work when called detached from vm.
  if (failure) return <LoadFailed onReload={vm.reload} />;
  if (rows.length === 0)
    return <EmptyState icon={<SlidersHorizontal />} title={t('base.botManage.cardSettings.empty')} />;
  return (
    <div className="vz-bot-manage__page">
      <MasterStatus enabled={masterEnabled} />
      {vm.writeError && <Notice tone="error">{writeErrorMessage(vm.writeError)}</Notice>}
      {rows.map((row) => (
        <SettingRow key={row.key} row={row} vm={vm} />
      ))}
    </div>
  );
}

/**
 * There is no handler here because the master can't be changed from this page. While it is off the
 * rows are built unchecked and disabled, and the warning tells the user why.
 */
function MasterStatus({ enabled }: { enabled: boolean }) {
  const { t } = useI18n();
  return (
    <div className="vz-bot-manage__master">
      <div className="vz-bot-manage__row">
        <span className="vz-bot-manage__lines">
          {t('base.botManage.cardSettings.masterLabel')}
          <span className="vz-bot-manage__hint">{t('base.botManage.cardSettings.masterReadonly')}</span>
        </span>
        <Tag tone={enabled ? 'success' : undefined}>
          {t(enabled ? 'base.botManage.cardSettings.masterOn' : 'base.botManage.cardSettings.masterOffValue')}
        </Tag>
      </div>
      {!enabled && <Notice tone="warning">{t('base.botManage.cardSettings.masterOff')}</Notice>}
    </div>
  );
}

/**
 * While a write is pending the switch still accepts a press, but the reset link is disabled until
 * the row has settled. The spinner therefore stands beside the switch and aria-busy carries the
 * state.
 */
function SettingRow({ row, vm }: { row: CardSettingRow; vm: BotCardSettingsVM }) {
  const { t } = useI18n();
  const frame = useRef<HTMLFieldSetElement>(null);
  const title = t(`base.botManage.cardSettings.${row.kind}`);
  const source = SOURCE_TEXTS.get(row.source);

  // Removing a focused button would drop the focus to the document's body, so it moves to the
  // surrounding fieldset before the reset starts. The fieldset's tabIndex of -1 lets code focus it
  // without making it a further tab stop.
  function reset() {
    // The button is about to go, and the switch rests meanwhile.
    frame.current?.focus();
    vm.resetToDefault(row.key);
  }

  return (
    <fieldset ref={frame} className="vz-bot-manage__row" aria-label={title} tabIndex={-1}>
      <div className="vz-bot-manage__lines">
        {title}
        <span className="vz-bot-manage__hint">{t(`base.botManage.cardSettings.${row.kind}Hint`)}</span>
        {(source || row.resettable) && (
          <span className="vz-bot-manage__source">
            {source && <span>{t(`base.botManage.cardSettings.${source}`)}</span>}
            {row.resettable && (
              <button type="button" className="vz-link" disabled={row.pending || row.disabled} onClick={reset}>
                {t('base.botManage.cardSettings.reset')}
              </button>
            )}
          </span>
        )}
        {row.needsDisplay && (
          <span className="vz-bot-manage__warning">{t('base.botManage.cardSettings.needsDisplay')}</span>
        )}
      </div>
      {/* Not the switch's own `loading`, which would ignore the press that queues a further change. */}
      {row.pending && <Spinner size="sm" className="vz-switch__spinner" />}
      <Switch
        aria-label={title}
        aria-busy={row.pending}
        checked={row.checked}
        disabled={row.disabled}
        onChange={(value) => vm.toggle(row.key, value)}
      />
    </fieldset>
  );
}

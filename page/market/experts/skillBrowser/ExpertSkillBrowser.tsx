/*
 * Shows the files of one skill, with tabs when there are several and a viewer for the selected
 * one. `SkillBrowserVM` holds the status, the files and the selection; a tab calls `vm.select`,
 * and `Viewer` then draws the preview of that path.
 */
import { FileText } from 'lucide-react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tabs } from '@/framework/controls/Tabs';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { PluginMarkdown } from '../../parts/PluginMarkdown';
import type { ExpertSkill } from '../records';
import { SkillBrowserVM } from './SkillBrowserVM';
import './ExpertSkillBrowser.css';

/** The files of an expert's skill, one at a time. It reads them when it is mounted. */
export function ExpertSkillBrowser({ skill }: { skill: ExpertSkill }) {
  const { t } = useI18n();
  const vm = useViewModel(() => new SkillBrowserVM(skill));
  // The status has to be checked before the files: the list is empty until a load succeeds, and
  // would otherwise read as an empty skill.
  if (vm.status === 'loading') return <Skeleton label={t('mcp.expert.loading')} rows={3} face={0} />;
  if (vm.status === 'failed') {
    // `vm.load` can be handed over without its object because it is an arrow function field.
    const retry = (
      <VZButton size="sm" onClick={vm.load}>
        {t('mcp.list.retry')}
      </VZButton>
    );
    return <EmptyState error title={t('mcp.expert.loadError')} action={retry} />;
  }
  if (vm.files.length === 0) return <p>{t('mcp.expert.skillEmpty')}</p>;
  return (
    <div className="vz-skill-browser">
      {vm.files.length > 1 && (
        <Tabs
          ariaLabel={skill.name}
          className="vz-skill-browser__files"
          tabs={vm.files.map(({ path }) => ({ value: path, label: <FileName path={path} /> }))}
          value={vm.selected}
          onSelect={vm.select}
        />
      )}
      <Viewer vm={vm} />
    </div>
  );
}

function FileName({ path }: { path: string }) {
  return (
    <>
      <FileText size={14} aria-hidden />
      {path}
    </>
  );
}

/**
 * Taking `preview` out of the model runs its getter, which unpacks the selected file the first
 * time it shows.
 */
function Viewer({ vm: { preview, selected } }: { vm: SkillBrowserVM }) {
  const { t } = useI18n();
  if (preview?.kind === 'text') return <pre className="vz-skill-browser__text">{preview.text}</pre>;
  if (preview?.kind === 'markdown' && preview.text) {
    // The key mounts a fresh renderer for each path, so nothing it holds carries over from the
    // file before.
    return <PluginMarkdown key={selected} text={preview.text} pictures={false} />;
  }
  // A notice shows its own reason, so 'skillFileBinary' becomes `mcp.expert.skillFileBinary`.
  // Markdown with no text left, or no preview at all, ends up as 'skillEmpty'; an empty plain text
  // file was already drawn above.
  return <p>{t(`mcp.expert.${preview?.kind === 'notice' ? preview.reason : 'skillEmpty'}`)}</p>;
}

import { FileText as FileIcon, Lock } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { MISSING } from './agentRules';
import type { ClawInfoVM } from './ClawInfoVM';
import { FileText } from './FileText';
import './ClawCoreFilesTab.css';

export function ClawCoreFilesTab({ vm }: { vm: ClawInfoVM }) {
  const { t } = useI18n();
  if (vm.failure) {
    const retry = <VZButton onClick={vm.load}>{t('base.claw.coreFiles.retry')}</VZButton>;
    return <EmptyState error title={t('base.claw.coreFiles.loadFailed')} action={retry} />;
  }
  if (vm.fileGroups.length === 0) return <EmptyState icon={<FileIcon />} title={t('base.claw.coreFiles.empty')} />;
  return (
    <div className="vz-claw-files">
      <FileList vm={vm} />
      <FileViewer vm={vm} />
    </div>
  );
}

function FileList({ vm }: { vm: ClawInfoVM }) {
  const { t } = useI18n();
  return (
    <div className="vz-claw-files__list">
      <h3 className="vz-claw-files__title">
        {t('base.fileViewer.sidebarTitle', { values: { count: vm.fileGroups.length } })}
      </h3>
      {vm.fileGroups.map(({ category, files }) => (
        <div key={category}>
          <h4 className="vz-claw-files__group">{t(`base.claw.coreFiles.group.${category}`)}</h4>
          {files.map(({ name, size }) => (
            <button
              key={name}
              type="button"
              className="vz-press-row vz-claw-files__row"
              aria-current={name === vm.selectedPath}
              onClick={() => vm.openFile(name)}
            >
              <FileIcon size={16} />
              <CutText>{name}</CutText> <span className="vz-claw-files__size">{size}</span>
            </button>
          ))}
        </div>
      ))}
    </div>
  );
}

function FileViewer({ vm: { file, selectedPath } }: { vm: ClawInfoVM }) {
  const { t } = useI18n();
  const name = file?.name || selectedPath || MISSING;
  return (
    <section className="vz-claw-files__viewer" aria-label={name}>
      <div className="vz-claw-files__head">
        <FileIcon size={16} />
        <CutText>{name}</CutText>
        <Tag>
          <Lock size={12} />
          {t('base.fileViewer.readonly')}
        </Tag>
        <span className="vz-claw-files__size">{file ? `${file.size} · ${file.mtime}` : MISSING}</span>
      </div>
      {file ? (
        <div className="vz-claw-files__text">
          <FileText text={file.content} />
        </div>
      ) : (
        <p className="vz-claw-files__wait" role="status">
          {t(selectedPath ? 'base.fileViewer.loading' : 'base.fileViewer.selectFile')}
        </p>
      )}
    </section>
  );
}

/*
 * Puts a GroupMdVM on screen as a text editor, a preview, or both behind tabs for those who may
 * edit. The text lives in the view model, so switching between the modes loses nothing and the
 * preview shows unsaved changes too. The toolbar saves, deletes and shows the size and version,
 * while the editor feeds typed and dictated text into the same setContent. Loading and failure
 * replace the whole page, which keeps the text out of reach until it is known.
 */
import { BookOpen } from 'lucide-react';
import { useRef, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tabs } from '@/framework/controls/Tabs';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { withTranscription } from '@/framework/format/dictatedText';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { MarkdownContent } from '@/messages/markdown/MarkdownContent';
import { normalizeFormulas } from '@/preview/markdown/formulas';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';
import { PageFailure } from '../channelSettings/PageFailure';
import type { GroupMdVM } from './GroupMdVM';
import { MAX_BYTES } from './groupMdText';
import './GroupMdEditor.css';

const EDITOR_ROWS = 15;

type Mode = 'edit' | 'preview';

/** Shows the GROUP.md of a group or a thread, and lets those who may change it do so. */
export function GroupMdEditor({ vm, canEdit }: { vm: GroupMdVM; canEdit: boolean }) {
  const { t } = useI18n();
  // The caller makes the view model and passes it in, so the hook's result isn't needed here; the
  // call ties the component to that instance.
  useViewModel(() => vm);
  // Registers the view model as unfinished work. Like the other hooks, it has to come before the
  // early returns below.
  useUnfinishedWork(vm);
  // The permission picks only the starting mode. A reader starts in the preview and has no toolbar
  // to leave it with.
  const [mode, setMode] = useState<Mode>(canEdit ? 'edit' : 'preview');
  // Checked before the failure and before any text, because the content is an empty string until
  // the load ends and would look like an empty document.
  if (vm.loading) return <Skeleton face={0} label={t('base.common.loading')} />;
  if (vm.loadFailure !== undefined) return <PageFailure reason={vm.loadFailure} onRetry={vm.load} />;
  return (
    <div className="vz-group-md">
      {canEdit && <Toolbar vm={vm} mode={mode} onMode={setMode} />}
      {mode === 'edit' ? <Editor vm={vm} /> : <Preview content={vm.content} />}
    </div>
  );
}

function Toolbar({ vm, mode, onMode }: { vm: GroupMdVM; mode: Mode; onMode(mode: Mode): void }) {
  const { t } = useI18n();
  const tabs = [
    { value: 'edit', label: t('base.groupMd.edit') },
    { value: 'preview', label: t('base.groupMd.preview'), testid: 'group-md-preview-btn' },
  ] as const;
  // vm.delete can be passed on without a wrapper because it is an arrow function bound to its
  // instance.
  const askToDelete = () =>
    vzConfirm({
      title: t('base.groupMd.deleteTitle'),
      content: t('base.groupMd.deleteContent'),
      okType: 'danger',
      onOk: vm.delete,
    });
  // Deleting is offered by the stored text, not the typed one: a first draft has nothing to delete
  // yet, and emptying the editor doesn't take the button away. The size is counted in UTF-8 bytes,
  // so "é" adds 2 and the number can exceed the count of characters. Over the limit the text can
  // still be edited, but canSave turns false.
  return (
    <>
      <div className="vz-group-md__line">
        <Tabs className="vz-group-md__tabs" ariaLabel="GROUP.md" tabs={tabs} value={mode} onSelect={onMode} />
        {vm.originalContent && (
          <VZButton variant="ghost" danger disabled={vm.saving} onClick={askToDelete}>
            {t('base.groupMd.delete')}
          </VZButton>
        )}
        <VZButton variant="primary" loading={vm.saving} disabled={!vm.canSave} onClick={vm.save}>
          {t('base.groupMd.save')}
        </VZButton>
      </div>
      <div className="vz-group-md__line">
        <span className={classNames('vz-setting-count', vm.isOverLimit && 'vz-setting-count--exceeded')}>
          <span>{`${vm.byteLength} / ${MAX_BYTES} bytes`}</span>
          {vm.isOverLimit && <span role="alert">{` · ${t('base.groupMd.contentOverLimit')}`}</span>}
        </span>
        {vm.version > 0 && <Tag>{`v${vm.version}`}</Tag>}
      </div>
    </>
  );
}

function Editor({ vm }: { vm: GroupMdVM }) {
  const { t } = useI18n();
  const area = useRef<HTMLTextAreaElement>(null);
  // The callback reads vm.content when the transcription arrives and not when the button was
  // drawn, so text typed while speaking is kept and the dictated words are merged into it.
  const dictation = (
    <VoiceInputButton
      inputRef={area}
      showModeMenu
      size="md"
      onTranscribed={(text, target, range) => vm.setContent(withTranscription(vm.content, text, target, range))}
    />
  );
  // A controlled field: each change goes to the view model, whose notification brings the new
  // value back.
  return (
    <VZTextArea
      ref={area}
      className="vz-group-md__editor"
      aria-label="GROUP.md"
      minRows={EDITOR_ROWS}
      spellCheck={false}
      placeholder={t('base.groupMd.placeholder')}
      value={vm.content}
      error={vm.isOverLimit}
      suffix={dictation}
      onChange={vm.setContent}
    />
  );
}

function Preview({ content }: { content: string }) {
  const { t } = useI18n();
  // An empty text gets a hint instead of a blank page.
  if (!content) return <EmptyState icon={<BookOpen />} title={t('base.groupMd.empty')} />;
  // Formulas are normalised for display alone; the text that gets saved isn't touched.
  return (
    <div className="vz-group-md__preview">
      <MarkdownContent content={normalizeFormulas(content)} allowSingleDollarMath />
    </div>
  );
}

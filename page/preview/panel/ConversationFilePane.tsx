/*
 * Lays out the pane for one file: a header with the file switcher, view modes and actions, and
 * below it the file's body with an optional list of the conversation's other files. The view model
 * holds the view mode, the open panels and the listed files, while the file itself belongs to the
 * parent. Picking another one therefore goes out through onFileChange and comes back as a prop.
 * The body reports whether it has an outline, and the header shows the button for it accordingly.
 */
import { ArrowLeft, List, Reply } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { getExtension } from '@/framework/format/files';
import type { FilePreviewPaneParam } from '@/framework/registry/slots';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { type ConversationFile, channelOfFiles, previewOf, replyTo } from './conversationFiles';
import { FileBody } from './FileBody';
import { FileListPanel } from './FileList';
import { FilePaneVM } from './FilePaneVM';
import { FileSwitcher } from './FileSwitcher';
import { FileButtons, ViewModeSwitch } from './headerControls';

/**
 * These get their own label on the open button, which speaks of a new tab.
 */
const HTML = ['html', 'htm'];
/**
 * The extensions for which the header shows the switch between preview and source. The outline
 * button sits in the same block, so a type missing here would lose that too.
 */
const WITH_SOURCE = [...HTML, ...'md markdown js jsx ts tsx css scss less json xml yaml yml'.split(' ')];

/** A message's file beside its conversation, from where the conversation's other files are in reach. */
export function ConversationFilePane(props: FilePreviewPaneParam) {
  const { file, groupNo, showBackButton, returnsToThread, onFileChange, onReplyFile, onClose } = props;
  const { t } = useI18n();
  // Made by a function, and the same model is used as the file prop changes, so that an open panel
  // can stay open from one file to the next.
  const vm = useViewModel(() => new FilePaneVM());
  const switcher = useRef<HTMLButtonElement>(null);
  const extension = getExtension(file.extension, file.name);
  // The reply button needs both this and a handler from the parent. Without either it is left out.
  const reply = replyTo(file);
  const listed = channelOfFiles(file, groupNo);
  // Given to the switcher and the list panel alike, so a pick in either takes the same way. The
  // channel goes along with the entry to make the new preview.
  const list = { files: vm.files, onSelect: (entry: ConversationFile) => onFileChange?.(previewOf(entry, listed)) };

  // Taken apart so that the effect below compares plain values and doesn't list the files again
  // for an equal channel in a new object. The 0 stands in when there is no type, and without an id
  // nothing is listed.
  const { channelID, channelType = 0 } = listed ?? {};
  // What listFilesOf returns is the cleanup, run when the channel changes or the pane closes.
  useEffect(() => (channelID ? vm.listFilesOf({ channelID, channelType }) : undefined), [vm, channelID, channelType]);

  return (
    <aside className="vz-preview" aria-label={t('base.filePreview.title')}>
      <header className="vz-preview__head" data-desktop-chrome="header">
        {showBackButton && (
          <IconButton
            className="vz-preview__back"
            icon={<ArrowLeft />}
            label={t(returnsToThread ? 'base.filePreview.backToThread' : 'base.common.back')}
            onClick={onClose}
          />
        )}
        <FileSwitcher
          ref={switcher}
          {...list}
          file={file}
          isPanelOpen={vm.isFilePanelOpen}
          onPanelToggle={vm.toggleFilePanel}
        />
        {WITH_SOURCE.includes(extension) && (
          <div className="vz-preview__views">
            <ViewModeSwitch value={vm.viewMode} onChange={vm.setViewMode} />
            {vm.isTocAvailable && (
              <IconButton
                icon={<List />}
                label={t(`base.filePreview.${vm.isTocOpen ? 'collapseToc' : 'expandToc'}`)}
                aria-expanded={vm.isTocOpen}
                onClick={vm.toggleToc}
              />
            )}
          </div>
        )}
        <FileButtons
          file={file}
          openLabel={HTML.includes(extension) ? t('base.filePreview.openInNewTab') : undefined}
          onClose={onClose}
        >
          {reply && onReplyFile && (
            <IconButton icon={<Reply />} label={t('base.filePreview.reply')} onClick={() => onReplyFile(reply)} />
          )}
        </FileButtons>
      </header>
      <div className="vz-renderer__row vz-preview__body">
        {vm.isFilePanelOpen && (
          <FileListPanel
            {...list}
            currentUrl={file.url}
            onClose={() => {
              // Closing removes the panel along with whatever has the focus in it. Moving the
              // focus to the switcher first keeps a keyboard user's place.
              switcher.current?.focus();
              vm.toggleFilePanel();
            }}
          />
        )}
        <FileBody
          file={file}
          viewMode={vm.viewMode}
          onViewModeChange={vm.setViewMode}
          isTocOpen={vm.isTocOpen}
          onTocAvailableChange={vm.setTocAvailable}
        />
      </div>
    </aside>
  );
}

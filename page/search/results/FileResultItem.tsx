import { Download, Ellipsis } from 'lucide-react';
import { memo } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { MenuItem } from '@/framework/controls/Menu';
import { MenuButton } from '@/framework/controls/MenuButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { FileTypeIcon } from '@/messages/files/FileTypeIcon';
import { resolveFileUrl } from '@/messages/files/fileUrls';
import { useFileActions } from '@/preview/useFileActions';
import { canLocateChannelSearchItem, type SearchItem } from '../service/searchRecords';
import { ChannelSearchSnippetContent as Snippet } from './ChannelSearchSnippetContent';
import { compactFileSize, fileExtensionOf, fileNameOf } from './fileFacts';
import { dayOptions, LocateIcon, type ResultRowProps, useHitSender } from './HitRow';
import './rows.css';

interface FileResultProps extends ResultRowProps {
  /** Without it a press on the row leads to the file's message. */
  onPreviewFile?(item: SearchItem): void;
}

/** A row of a list that holds only files. */
export const FileResultItem = memo(function FileResultItem(props: FileResultProps) {
  const { item, keyword, getSender, onLocate, onPreviewFile } = props;
  const { format } = useI18n();
  const { name: sender } = useHitSender(item, getSender);
  const { file } = item;
  const open = onPreviewFile ?? (canLocateChannelSearchItem(item) ? onLocate : undefined);
  const sentAt = item.timestamp * 1000;
  const facts = [sender, compactFileSize(file?.size), format.date(sentAt, dayOptions(sentAt))];
  const content = (
    <>
      <FileTypeIcon extension={fileExtensionOf(file)} />
      <span className="vz-search-file__texts">
        <span className="vz-search-file__name" title={fileNameOf(file)}>
          <Snippet text={file?.nameHighlight ?? fileNameOf(file)} keyword={keyword} />
        </span>
        {file?.contentSnippet && (
          <span className="vz-search-hit__note">
            <Snippet text={file.contentSnippet} keyword={keyword} />
          </span>
        )}
        <span className="vz-card__note">{facts.join(' · ')}</span>
      </span>
    </>
  );
  return (
    <div className="vz-search-file">
      {open ? (
        <button type="button" className="vz-search-file__main" onClick={() => open(item)}>
          {content}
        </button>
      ) : (
        <div className="vz-search-file__main">{content}</div>
      )}
      <FileMenu item={item} onLocate={onLocate} />
    </div>
  );
});

function FileMenu({ item, onLocate }: Pick<ResultRowProps, 'item' | 'onLocate'>) {
  const { t } = useI18n();
  const { file } = item;
  const url = resolveFileUrl(file?.downloadUrl || file?.url);
  const actions = useFileActions({
    url,
    downloadUrl: url,
    name: fileNameOf(file),
    extension: fileExtensionOf(file),
    size: file?.size,
  });

  function download() {
    const complain = beginDeed('base.channelSearch.downloadFailed', url);
    if (!url) complain(t('base.channelSearch.downloadUnavailable'), { tone: 'warning' });
    else actions.download().catch(() => complain());
  }

  return (
    <MenuButton size="sm" icon={<Ellipsis />} label={t('base.channelSearch.fileMore')}>
      {canLocateChannelSearchItem(item) && (
        <MenuItem icon={<LocateIcon />} onClick={() => onLocate(item)}>
          {t('base.channelSearch.locateToChatPosition')}
        </MenuItem>
      )}
      <MenuItem icon={<Download />} disabled={actions.pending} onClick={download}>
        {t('base.filePreview.downloadFile')}
      </MenuItem>
    </MenuButton>
  );
}

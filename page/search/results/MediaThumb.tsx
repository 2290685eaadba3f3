import { Image, Play } from 'lucide-react';
import { memo } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { Picture } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import { canLocateChannelSearchItem, type SearchItem } from '../service/searchRecords';
import { LocateIcon } from './HitRow';
import './media.css';

interface MediaThumbProps {
  item: SearchItem;
  /** In a row, and not in the grid. */
  compact?: boolean;
  onPreviewMedia?(item: SearchItem): void;
  onLocate?(item: SearchItem): void;
}

export const MediaThumb = memo(function MediaThumb({ item, compact, onPreviewMedia, onLocate }: MediaThumbProps) {
  const { t } = useI18n();
  const { thumbUrl, previewUrl, url, downloadUrl } = item.media ?? {};
  const isVideo = item.kind === 'video';
  const hasAddress = previewUrl || url || downloadUrl || (!isVideo && thumbUrl);
  const sign = isVideo ? null : <Image size={20} />;
  const preview = t('base.filePreview.preview');
  return (
    <div className={classNames('vz-search-thumb', compact && 'vz-search-thumb--compact')}>
      {thumbUrl ? <Picture src={thumbUrl} alt="" fallback={sign} lazy decoding="async" draggable={false} /> : sign}
      {isVideo && (
        <span className="vz-search-thumb__play">
          <Play size={16} />
        </span>
      )}
      {onPreviewMedia && hasAddress && (
        <button
          type="button"
          className="vz-search-thumb__preview"
          aria-label={preview}
          title={preview}
          onClick={() => onPreviewMedia(item)}
        />
      )}
      {onLocate && canLocateChannelSearchItem(item) && (
        <IconButton
          size="sm"
          className="vz-search-thumb__locate"
          icon={<LocateIcon />}
          label={t('base.channelSearch.locateToChatPosition')}
          onClick={() => onLocate(item)}
        />
      )}
    </div>
  );
});

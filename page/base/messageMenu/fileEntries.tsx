/*
 * Offers saving a sent file to the computer and to the drive. Both entries begin with the same
 * check for a sent file. The drive entry then asks what is known of an earlier transfer and
 * becomes either an item that opens the copy or one that makes it. The functions of the drive are
 * optional members of ZERuv, and an item appears only when the one it needs is present.
 */
import { Download, HardDrive, HardDriveDownload } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { saveFileAs } from '@/framework/download/download';
import { clampFileType } from '@/framework/download/fileType';
import { getExtension } from '@/framework/format/files';
import { t } from '@/framework/text/i18n';
import { isDriveTransferSupportedChannel } from '@/im/model/driveTransfer';
import { type Message, MessageStatus } from '@/imClient/records';
import { driveSourceOf } from '@/messages/files/drive';
import { FileContent } from '@/messages/files/fileContent';
import { resolveSafeFileUrl } from '@/messages/files/fileUrls';
import { inBackground } from '../listeners/backgroundWork';
import type { MenuEntry } from './menuEntry';

/**
 * A file that is still on its way or has failed counts as none, so neither entry offers it.
 */
function sentFileOf({ content, status }: Message): FileContent | undefined {
  return content instanceof FileContent && status === MessageStatus.normal ? content : undefined;
}

export const saveAsEntry: MenuEntry = (message) => {
  const file = sentFileOf(message);
  // No item is offered when the file yields no usable address.
  const url = file && resolveSafeFileUrl(file);
  if (!url) return undefined;
  return {
    actionKey: 'saveAs',
    group: 'derived',
    title: t('base.messageFile.saveAs'),
    icon: <Download />,
    testid: 'ctx-message-save-as',
    onClick: () => inBackground('save', saveFileAs(url, file.name || 'file')),
  };
};

export const driveEntry: MenuEntry = (message) => {
  // Taken out of ZERuv, these functions are called without it as their receiver, so they must not
  // rely on "this".
  const { remoteConfig, getDriveTransferred, openDriveFile, saveMessageToDriveAt } = ZERuv;
  const file = sentFileOf(message);
  if (!file || !message.messageID || !remoteConfig.driveOn) return undefined;
  if (!isDriveTransferSupportedChannel(message.channel.channelType)) return undefined;

  const source = driveSourceOf(message);
  // Three answers matter: undefined when nothing is known, null when there is no copy, and a
  // record of the copy. Only a record with both ids can be opened.
  const copy = getDriveTransferred?.(source);
  if (copy?.file_id && copy.space_id && openDriveFile) {
    const { space_id, file_id, parent_id } = copy;
    return {
      actionKey: 'viewDrive',
      group: 'derived',
      title: t('base.messageFile.viewInDrive'),
      icon: <HardDrive />,
      onClick: () => openDriveFile({ space_id, file_id, parent_id }),
    };
  }
  // Null passes this check and leads to the offer to save; undefined ends here, so that a file
  // whose state is unknown isn't offered for a second transfer.
  if (copy === undefined || !saveMessageToDriveAt) return undefined;

  // Runs only after the transfer has succeeded, so a cancelled or failed one is neither announced
  // nor tracked.
  const announce = () => {
    toast.success(t('base.messageFile.saveToDriveSuccess'));
    Zoz.shared.track('message_file_saved_to_drive', {
      channel_id: source.im_group_no,
      channel_type: source.im_channel_type,
      file_type: clampFileType(getExtension(file.extension, file.name)),
      size: file.size,
    });
  };
  return {
    actionKey: 'saveDrive',
    group: 'derived',
    title: t('base.messageFile.saveToDriveAs'),
    icon: <HardDriveDownload />,
    // The drive reports its own failures, and a cancelled choice of folder is one too.
    onClick: () => inBackground('save to the drive', saveMessageToDriveAt(source).then(announce)),
  };
};

/*
 * Offers to save a message's file to the drive and, once a copy is known, to open that copy.
 * DriveButton decides whether there is anything to offer; OfferedButton holds the saving state and
 * the click; useDriveCopy finds out about a copy. A copy becomes known through the check, a notice
 * on the bus or a finished save, and all three go into the same state.
 */
import { CloudCheck, CloudUpload } from 'lucide-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { IconButton } from '@/framework/controls/IconButton';
import { toast } from '@/framework/controls/toast';
import type { DriveFile } from '@/framework/registry/slots';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MessageWrap } from '@/im/message/messageWrap';
import { imDriveTransferSourceKey, isDriveTransferSupportedChannel } from '@/im/model/driveTransfer';
import { type Message, MessageStatus } from '@/imClient/records';
import { driveSourceOf } from './drive';

interface DriveButtonProps {
  message: MessageWrap;
  hasAddress: boolean;
}

/**
 * Stands outside the component to keep its identity, since useSyncExternalStore subscribes anew
 * whenever it gets another function.
 */
const followConfig = (listener: () => void) => ZERuv.remoteConfig.addConfigChangeListener(listener);

/** Saves a message's file to the drive, or goes to its copy there. Without a drive it draws nothing. */
export function DriveButton(props: DriveButtonProps) {
  const driveOn = useSyncExternalStore(followConfig, () => ZERuv.remoteConfig.driveOn);
  const offered =
    driveOn && ZERuv.saveMessageToDrive && isDriveTransferSupportedChannel(props.message.channel.channelType);
  // A component of its own, so that the check and the subscription start only where the button is
  // offered.
  return offered ? <OfferedButton {...props} /> : null;
}

function OfferedButton({ message: { message, messageID, status }, hasAddress }: DriveButtonProps) {
  const { t } = useI18n();
  // A message without an ID or with another status can't be looked up yet; the hook then gets
  // undefined and does nothing until it is stored.
  const isStored = Boolean(messageID) && status === MessageStatus.normal;
  const [copy, noteCopy] = useDriveCopy(isStored ? message : undefined);
  const [saving, setSaving] = useState(false);

  async function save() {
    setSaving(true);
    const complain = beginDeed('base.messageFile.saveToDriveFailed');
    // No address, no save function and a rejected save all end in a falsy value, so the one test
    // below covers them.
    const saved = hasAddress && (await ZERuv.saveMessageToDrive?.(driveSourceOf(message)).catch(() => undefined));
    setSaving(false);
    if (!saved) return complain();
    noteCopy(saved);
    toast.success(t('base.messageFile.saveToDriveSuccess'));
  }

  const deed = copy ? 'viewInDrive' : 'saveToDrive';
  return (
    <IconButton
      icon={copy ? <CloudCheck /> : <CloudUpload />}
      label={t(`base.messageFile.${isStored ? deed : 'saveToDrivePendingAck'}`)}
      aria-disabled={!isStored || saving}
      onClick={() => {
        // aria-disabled only announces the state and doesn't stop a click, so the conditions are
        // tested again here.
        if (copy) ZERuv.openDriveFile?.(copy);
        else if (isStored && !saving) void save();
      }}
    />
  );
}

/** The check, the drive's notice and a save may answer in any order. The first copy that one of them names stays. */
function useDriveCopy(stored: Message | undefined) {
  const [copy, setCopy] = useState<DriveFile>();

  useEffect(() => {
    if (!stored) return;
    let live = true;
    // If a save has named copy A and the check then answers with B, A stays. A null changes
    // nothing.
    const note = (file: DriveFile | null) => live && file && setCopy((known) => known ?? file);
    const source = driveSourceOf(stored);
    const key = imDriveTransferSourceKey(source.im_channel_type, source.im_group_no, source.im_msg_id);
    const stop = subscribeBus(
      'vz:drive-transferred-changed',
      ({ sourceKey, entry }) => sourceKey === key && note(entry),
    );
    // A failed check counts as "not in the drive".
    ZERuv.checkDriveTransferred?.(source).then(note, () => undefined);
    // The check can't be cancelled, so live makes a late answer go unheard after unmounting or a
    // change of message.
    return () => {
      live = false;
      stop();
    };
  }, [stored]);

  return [copy, (file: DriveFile) => setCopy((known) => known ?? file)] as const;
}

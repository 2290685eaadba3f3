/*
 * Hands chosen or pasted files to the conversation as pending attachments. Both ways end in
 * attach, which shows a refusal to the user; only chosen files are first compared with the names
 * already pending. Pasting is heard on the whole document, so each toolbar has to work out whether
 * the focus is in its own composer.
 */
import { Paperclip } from 'lucide-react';
import { useEffect, useEffectEvent, useRef } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { FileChooser } from '@/framework/controls/FileChooser';
import { IconButton } from '@/framework/controls/IconButton';
import { toast } from '@/framework/controls/toast';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MessageConversationContext } from '../contracts';

interface FileToolbarProps {
  conversationContext: Pick<MessageConversationContext, 'getPendingAttachments' | 'addPendingAttachments'>;
}

/** The composer's button for attaching files. It also takes the files that are pasted into its composer. */
export function FileToolbar({ conversationContext }: FileToolbarProps) {
  const { t } = useI18n();
  const chooser = useRef<HTMLInputElement>(null);

  async function attach(files: File[], source: 'upload' | 'paste') {
    const complain = beginDeed('base.conversation.upload.failed');
    const refusal = await conversationContext.addPendingAttachments(files, source);
    if (refusal) complain(refusal);
  }

  function takeChosen(...files: File[]) {
    // The names are read before attach adds the new files, or each file could match itself. A
    // duplicate only brings a warning and is attached all the same.
    const pending = new Set(conversationContext.getPendingAttachments().map(({ name }) => name));
    if (files.some(({ name }) => pending.has(name))) toast.warning(t('base.fileToolbar.duplicateAdded'));
    void attach(files, 'upload');
  }

  // The listener is added once, yet as an effect event it sees the latest props.
  const takePasted = useEffectEvent((event: ClipboardEvent) => {
    // A thread's composer can be open beside this one.
    const box = composerBoxOf(chooser.current);
    // Without the test for a missing box, two lookups that find nothing could count as the same
    // composer.
    if (event.defaultPrevented || !box || box !== composerBoxOf(document.activeElement)) return;
    const files = filesOf(event.clipboardData);
    if (files.length === 0) return;
    // Comes after the test for files, so that pasted text still reaches the field.
    event.preventDefault();
    void attach(files, 'paste');
  });
  useEffect(() => {
    document.addEventListener('paste', takePasted);
    return () => document.removeEventListener('paste', takePasted);
  }, []);

  return (
    <>
      <IconButton icon={<Paperclip />} label={t('base.fileToolbar.attach')} onClick={() => chooser.current?.click()} />
      <FileChooser ref={chooser} multiple onChoose={takeChosen} />
    </>
  );
}

function composerBoxOf(element: Element | null): Element | null | undefined {
  return element?.closest('.vz-composer');
}

function filesOf(clipboard: DataTransfer | null): File[] {
  if (!clipboard) return [];
  if (clipboard.files.length > 0) return [...clipboard.files];
  // getAsFile gives null for an item that is text, and the empty list drops it.
  return [...clipboard.items].flatMap((item) => item.getAsFile() ?? []);
}

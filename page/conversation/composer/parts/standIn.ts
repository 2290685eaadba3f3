import { t } from '@/framework/text/i18n';
import type { ChatSendRequest } from '../../contracts';
import { SendRefusal } from '../../sending/sendFailure';

/** By stand-in: what its file will be. */
const arrivals = new WeakMap<File, Promise<File | undefined>>();

/** Holds the place of a file that is still being fetched, whatever becomes of that place meanwhile. */
export function standInFor(name: string, arrival: Promise<File | undefined>, type?: string): File {
  const file = new File([], name, { type });
  arrivals.set(
    file,
    arrival.catch(() => undefined),
  );
  return file;
}

export const standInForPicture = (name = '', arrival: Promise<File | undefined>) =>
  standInFor(name || 'image.png', arrival, 'image/png');

/** None for a file that is there. Resolves to nothing if it cannot be had. */
export function arrivalOf(file: File): Promise<File | undefined> | undefined {
  return arrivals.get(file);
}

export const isThere = (file: File) => !arrivals.has(file);

/** Waits for all of its files. Without one of them nothing is sent, since a message is never sent in part. */
export async function withArrivals(request: ChatSendRequest): Promise<ChatSendRequest> {
  const whole = async <Item extends object>(item: Item): Promise<Item> => {
    if (!('file' in item && item.file instanceof File)) return item;
    const { name } = item.file;
    const file = await (arrivalOf(item.file) ?? item.file);
    if (!file) throw new SendRefusal(t('base.conversation.upload.fileSendFailed', { values: { name } }));
    return { ...item, file };
  };
  return {
    ...request,
    topFiles: await Promise.all(request.topFiles.map(whole)),
    editorBlocks: await Promise.all(request.editorBlocks.map(whole)),
  };
}

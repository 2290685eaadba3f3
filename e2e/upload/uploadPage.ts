// The page of the upload journeys: the real application core and data layer, with a file field for a screen.
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { UploadContent } from '@/imClient/contents';
import { Channel } from '@/imClient/records';

/**
 * The message carries only the address. The file and extension assigned further down do not appear
 * in what is encoded.
 */
class FileContent extends UploadContent {
  override get contentType(): number {
    return MessageContentTypeConst.file;
  }

  override encodeJSON() {
    return { url: this.url };
  }
}

ZERuv.apiClient.config.apiURL = `${location.origin}/v1/`;
// Read at each call, so a token that changes later is picked up.
ZERuv.apiClient.config.tokenCallback = () => ZERuv.loginInfo.token;
// The module is registered before startup, and the API settings above are in place by then too.
ZERuv.shared.registerModule(new DataSourceModule());
ZERuv.shared.startup();

const { chatManager, taskManager } = currentImRuntime();
/**
 * One paragraph per line, which is what the tests collect and wait for.
 */
const log = (line: string) => document.body.append(Object.assign(document.createElement('p'), { textContent: line }));

const field = document.querySelector('input');
field?.addEventListener('change', () => {
  const content = Object.assign(new FileContent(), { file: field.files?.[0], extension: 'mp4' });
  void chatManager.send(content, new Channel('design', 2));
});
taskManager.addListener(({ status, progress }) => log(`${status} ${progress}`));
// Status changes without a sequence number, or with 0, are not logged, so "stored as" appears only
// with a real number.
chatManager.addMessageStatusListener(({ messageSeq }) => messageSeq && log(`stored as ${messageSeq}`));

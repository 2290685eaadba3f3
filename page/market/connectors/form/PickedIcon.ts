import { beginDeed } from '@/framework/controls/deed';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { RequestScope } from '../../client/marketRequest';
import { ICON_MAX_BYTES, type uploadMcpIcon } from '../connectorApi';

/** A picture from this computer, which is stored with the next save. */
export class PickedIcon extends ProviderListener {
  /** Shows it meanwhile. Empty when there is none. */
  address = '';
  #file?: File;

  readonly pick = (file: File): void => {
    const complain = beginDeed('mcp.create.iconUploadFailed');
    if (!file.type.startsWith('image/')) complain(t('mcp.create.iconTypeError'));
    else if (file.size > ICON_MAX_BYTES) complain(t('mcp.create.iconSizeError'));
    else this.#take(file);
  };

  drop(): void {
    this.#take(undefined);
  }

  /** Answers where it is stored. A picture that can't be stored doesn't hold up the rest. */
  async store(upload: typeof uploadMcpIcon, scope: RequestScope, signal: AbortSignal): Promise<string | undefined> {
    if (!this.#file) return undefined;
    const complain = beginDeed('mcp.create.iconUploadFailed');
    return upload(this.#file, scope).catch(() => {
      if (!signal.aborted) complain(undefined, { tone: 'warning' });
      return undefined;
    });
  }

  #take(file: File | undefined): void {
    if (this.address) URL.revokeObjectURL(this.address);
    this.#file = file;
    this.address = file ? URL.createObjectURL(file) : '';
    this.notifyListener();
  }
}

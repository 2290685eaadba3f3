import { ProviderListener } from '../viewModel/providerListener';

/** What a page may do with the Done button of the header above it. */
export interface FinishButtonContext {
  loading(loading: boolean): void;
  disable(disabled: boolean): void;
}

export class FinishButtonState extends ProviderListener implements FinishButtonContext {
  isLoading = false;
  isDisabled = false;

  loading(loading: boolean): void {
    this.isLoading = loading;
    this.notifyListener();
  }

  disable(disabled: boolean): void {
    this.isDisabled = disabled;
    this.notifyListener();
  }
}

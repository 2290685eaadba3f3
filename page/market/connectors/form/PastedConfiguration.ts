/*
 * Holds the pasted text and parses it anew whenever `result` is read, so the two can't disagree.
 */
import { beginDeed } from '@/framework/controls/deed';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { asJson, type ImportResult, parseImportJSON } from '../importParser';

/** A server's configuration that the user has already, from which a new connector can start. */
export class PastedConfiguration extends ProviderListener {
  text = '';

  readonly setText = (text: string): void => {
    this.text = text;
    this.notifyListener();
  };

  get result(): ImportResult | undefined {
    return this.text.trim() ? parseImportJSON(this.text) : undefined;
  }

  readonly format = (): void => {
    const complain = beginDeed('mcp.create.import.formatFailed');
    try {
      // Parsing throws before `setText` is called, so text that isn't valid JSON stays as it was
      // typed.
      this.setText(JSON.stringify(JSON.parse(asJson(this.text)), undefined, 2));
    } catch {
      complain();
    }
  };
}

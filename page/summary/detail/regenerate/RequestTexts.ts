import type { DictationTarget, TextRange } from '@/framework/format/dictatedText';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import type { UnfinishedWork } from '@/framework/leaving/places';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { savedGenerationRequirement, supportsGenerationConfig } from '../../service/generationConfig';
import { TriggerType } from '../../service/records';
import {
  AGENT_GENERATION_INPUT_MAX_LENGTH,
  applyRegenerateVoiceInput,
  SUMMARY_INPUT_MAX_LENGTH,
} from '../../service/requestTexts';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';

/** "refine" changes the present text by feedback; "full" reads everything again and writes a new one. */
export type RegenerateMode = 'refine' | 'full';

/**
 * The text field in which another text is asked for, with what is typed or dictated there for each mode. Until it is
 * carried out, neither a closed dialog nor a failure or a reload loses it.
 */
export class RequestTexts extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.window';
  readonly outlives = 'place';
  mode: RegenerateMode = 'refine';

  protected readonly vm: SummaryDetailVM;
  #kept = new KeptInput<Partial<Record<RegenerateMode, string>>>('summary-regenerate');
  #typed: Partial<Record<RegenerateMode, string>> = {};
  /** In which a dictation began: the text belongs there, whatever is chosen meanwhile. */
  #dictationMode?: RegenerateMode;

  constructor(vm: SummaryDetailVM) {
    super();
    this.vm = vm;
    vm.whenKnown((taskId) => {
      this.#kept = new KeptInput(`summary-regenerate:${taskId}`);
      this.#typed = this.#kept.read() ?? {};
    });
  }

  isUnfinished(): boolean {
    return Object.values(this.#typed).some((text) => text?.trim());
  }

  protected beginIn(mode: RegenerateMode): void {
    this.#dictationMode = undefined;
    this.mode = mode;
    // The saved request stands again where its copy was emptied.
    if (!this.#typed.full?.trim()) this.#typed = { ...this.#typed, full: undefined };
  }

  readonly chooseMode = (mode: RegenerateMode): void => {
    this.mode = mode;
    this.notifyListener();
  };

  get text(): string {
    return this.#textFor(this.mode);
  }

  get textLength(): number {
    return this.#isByAgent(this.mode) ? [...this.text].length : this.text.length;
  }

  get limit(): number {
    return this.#limitFor(this.mode);
  }

  readonly type = (text: string): void => this.#write(this.mode, text, 'all');

  readonly startDictation = (): void => {
    this.#dictationMode = this.mode;
  };

  readonly dictatedText = (): string => this.#textFor(this.#dictationMode ?? this.mode);

  readonly addDictation = (spoken: string, target: DictationTarget, range: TextRange): void => {
    this.#write(this.#dictationMode ?? this.mode, spoken, target, range);
    this.#dictationMode = undefined;
  };

  /** Answers how to forget the text once it is carried out. What is typed until then is another wish, and stays. */
  protected takeText(): () => void {
    const { mode } = this;
    const taken = this.#typed[mode];
    return () => {
      if (this.#typed[mode] !== taken) return;
      const { [mode]: _done, ...others } = this.#typed;
      this.#typed = others;
      if (this.isUnfinished()) this.#kept.keep(others);
      else this.#kept.forget();
    };
  }

  #textFor(mode: RegenerateMode): string {
    return this.#typed[mode] ?? (mode === 'full' ? savedGenerationRequirement(this.vm.state.detail) : '');
  }

  /** The agent's own requests may be long, and the service counts them by characters. */
  #isByAgent(mode: RegenerateMode): boolean {
    const { detail } = this.vm.state;
    return mode === 'full' && detail?.trigger_type === TriggerType.AGENT && supportsGenerationConfig(detail);
  }

  #limitFor(mode: RegenerateMode): number {
    return this.#isByAgent(mode) ? AGENT_GENERATION_INPUT_MAX_LENGTH : SUMMARY_INPUT_MAX_LENGTH;
  }

  #write(mode: RegenerateMode, text: string, target: DictationTarget, range?: TextRange): void {
    const [limit, isByAgent] = [this.#limitFor(mode), this.#isByAgent(mode)];
    const merged = applyRegenerateVoiceInput(this.#textFor(mode), text, target, range, limit, isByAgent);
    this.#typed = { ...this.#typed, [mode]: merged };
    this.#kept.keep(this.#typed);
    this.notifyListener();
  }
}

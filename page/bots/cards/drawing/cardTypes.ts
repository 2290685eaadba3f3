// By file and not from the package's index, which would bring the carousel and the library behind it.
import {
  Action,
  ActionSet,
  type CardElement,
  ChoiceSetInput,
  ColumnSet,
  Container,
  DateInput,
  FactSet,
  Image,
  ImageSet,
  NumberInput,
  OpenUrlAction,
  RichTextBlock,
  SerializationContext,
  SubmitAction,
  TextBlock,
  TextInput,
  TextRun,
  TimeInput,
  ToggleInput,
  ToggleVisibilityAction,
} from 'adaptivecards/lib/card-elements';
import { InputTextStyle } from 'adaptivecards/lib/enums';
import { CardObjectRegistry } from 'adaptivecards/lib/registry';
import { Table } from 'adaptivecards/lib/table';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

export class CopyToClipboardAction extends Action {
  text = '';

  override getJsonTypeName(): string {
    return 'Action.CopyToClipboard';
  }

  protected override internalParse(source: JsonObject, context: SerializationContext): void {
    super.internalParse(source, context);
    this.text = textOf(source.text);
  }
}

/** The renderer tries the author's pattern at every key, and a crafted one never ends. See `tryPatterns`. */
export class PatternInput extends TextInput {
  /** The text that the pattern has refused. */
  refused?: string;

  override isValid(): boolean {
    return this.value !== this.refused;
  }

  /**
   * A hidden field is hidden by its look alone. Into a password field, even a former one, the browser would put the
   * user's own login, and the card would send it.
   */
  protected override internalRender(): HTMLElement | undefined {
    if (this.style !== InputTextStyle.Password) return super.internalRender();
    this.style = InputTextStyle.Text;
    // With that style the renderer would heed it.
    this.isMultiline = false;
    const input = super.internalRender();
    this.style = InputTextStyle.Password;
    input?.classList.add('vz-interactive-card-hidden');
    return input && Object.assign(input, { autocomplete: 'off', autocapitalize: 'off', spellcheck: false });
  }
}

/** The renderer holds an empty field against its limits, so that an optional one with a minimum couldn't stay empty. */
class OptionalNumberInput extends NumberInput {
  override isValid(): boolean {
    return !this.isSet() || super.isValid();
  }
}

const ELEMENTS: Record<string, new () => CardElement> = {
  Container,
  TextBlock,
  RichTextBlock,
  TextRun,
  Image,
  ImageSet,
  FactSet,
  ColumnSet,
  ActionSet,
  Table,
  'Input.Text': PatternInput,
  'Input.Date': DateInput,
  'Input.Time': TimeInput,
  'Input.Number': OptionalNumberInput,
  'Input.ChoiceSet': ChoiceSetInput,
  'Input.Toggle': ToggleInput,
};

const ACTIONS: Record<string, new () => Action> = {
  'Action.OpenUrl': OpenUrlAction,
  'Action.Submit': SubmitAction,
  'Action.ToggleVisibility': ToggleVisibilityAction,
  'Action.CopyToClipboard': CopyToClipboardAction,
};

/** The renderer builds these types and no others, should one ever get past the validation. */
export function createZunoSerializationContext(): SerializationContext {
  const elements = new CardObjectRegistry<CardElement>();
  const actions = new CardObjectRegistry<Action>();
  for (const [name, type] of Object.entries(ELEMENTS)) elements.register(name, type);
  for (const [name, type] of Object.entries(ACTIONS)) actions.register(name, type);
  const context = new SerializationContext();
  context.setElementRegistry(elements);
  context.setActionRegistry(actions);
  return context;
}

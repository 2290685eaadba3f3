import {
  type Action,
  AdaptiveCard,
  type CardElement,
  OpenUrlAction,
  SubmitAction,
  TextBlock,
  ToggleVisibilityAction,
} from 'adaptivecards/lib/card-elements';
import { SizeUnit } from 'adaptivecards/lib/enums';
import { GlobalSettings } from 'adaptivecards/lib/shared';
import { Table } from 'adaptivecards/lib/table';
import { i18n } from '@/framework/text/i18n';
import { isAgentProgressCard } from '@/im/conversation/changes/progressCard';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import type { SubmitPress } from '../CardSubmitVM';
import type { CardField, CardFields } from '../cardFields';
import { collectCardInputs } from '../cardInputs';
import { type CardToDraw, KILN_RENDER_PROFILE } from '../decideCardBody';
import { cardMarkdownToSafeHtml, isCardTooCostlyToParse } from './cardMarkdown';
import { CopyToClipboardAction, createZunoSerializationContext, PatternInput } from './cardTypes';
import { confineToCard } from './confine';
import {
  applyAgentProgressFallbackVisual,
  attachTableCopyButton,
  enhanceAgentProgressLayout,
  enhanceKilnChoiceCardHitAreas,
} from './enhancers';
import { holdPictures, showPictures } from './heldPictures';
import { createCardHostConfig } from './hostConfigs';
import { sanitizeCardTree } from './sanitizeCard';
import { extractTableText } from './tableText';
import { tryPatterns } from './tryPatterns';
import './card.css';
import './kiln.css';

export type CardAction =
  | { type: 'open'; url: string }
  | { type: 'copy'; text: string }
  | { type: 'toggle' }
  | ({ type: 'submit' } & SubmitPress);

export interface CardDrawing {
  element: HTMLElement;
  getFields(): CardFields;
  /** The ids of the inputs that say something else than they did at first. */
  getNewInputs(): string[];
  /** Whether the parts show that the user has shown or hidden, by their ids. */
  getToggled(): ReadonlyMap<string, boolean>;
  toggle(parts: ReadonlyMap<string, boolean>): void;
  /** It won't be shown again. */
  end(): void;
  /** What may change around a card without a new drawing. */
  enhance(state: { tableCopyLabel: string; fallbackFinalized: boolean }): void;
}

/** Of the card that is being drawn. The renderer has one hook for the page, and doesn't tell it whose text it is. */
let showsAsTyped = false;

AdaptiveCard.onProcessMarkdown = (text, result) => {
  result.outputHtml = showsAsTyped ? undefined : cardMarkdownToSafeHtml(text);
  result.didProcess = result.outputHtml !== undefined;
};
// The message around the card takes the focus already.
GlobalSettings.setTabIndexAtCardRoot = false;
// Or a button that waits for a change would stay disabled after a submission that failed.
GlobalSettings.resetInputsDirtyStateAfterActionExecution = false;
GlobalSettings.allowPreProcessingPropertyValues = true;

/** The renderer writes these in the browser's language, whatever the card's is. */
const SHORT_DATE = /\{\{DATE\((\d{4}-\d\d-\d\dT[\d:]{8}(?:Z|[-+][\d:]{5}))(?:, ?COMPACT)?\)\}\}/g;

/** Draws a card that has passed the validation. Throws when the renderer can't. */
export function renderZunoCard(
  { card: received, renderProfile, interactive }: Pick<CardToDraw, 'card' | 'renderProfile' | 'interactive'>,
  onAction: (action: CardAction) => void,
): CardDrawing {
  const source = holdPictures(sanitizeCardTree(received));
  const { card, elements, dataOf } = parse(source, interactive);
  const toggled = new Set<string>();
  card.hostConfig = createCardHostConfig(renderProfile);
  const lang = languageOf(source);
  card.lang = lang;
  card.onPreProcessPropertyValue = (_, property, value) =>
    property === TextBlock.textProperty
      ? textOf(value).replace(SHORT_DATE, (_whole, date) => new Date(date).toLocaleDateString(lang))
      : value;
  card.onExecuteAction = (action) => {
    if (action instanceof OpenUrlAction) onAction({ type: 'open', url: action.url ?? '' });
    else if (action instanceof CopyToClipboardAction) onAction({ type: 'copy', text: action.text });
    else if (action instanceof ToggleVisibilityAction) {
      for (const id of Object.keys(action.targetElements)) toggled.add(id);
      onAction({ type: 'toggle' });
    } else if (action instanceof SubmitAction && interactive) {
      const fields = fieldsToTry(action);
      const check = fields.length > 0 ? () => tryPatterns(fields) : undefined;
      onAction({ type: 'submit', id: action.id ?? '', data: dataOf.get(action), readInputs, check });
    }
  };
  const readInputs = () => collectCardInputs(card.getAllInputs());

  const element = document.createElement('div');
  element.append(draw(card, source) ?? '');
  const firstInputs = readInputs();
  confineToCard(element, source);
  const end = showPictures(element);
  if (!interactive) disableInputs(element);
  if (isAgentProgressCard(received)) enhanceAgentProgressLayout(element);
  if (renderProfile === KILN_RENDER_PROFILE) enhanceKilnChoiceCardHitAreas(element);

  for (const each of elements.values()) if (each instanceof Table) sizeColumns(each);
  const tables = frameTables(elements, (text) => onAction({ type: 'copy', text }));
  let undoFallback: (() => void) | undefined;
  return {
    element,
    getFields: () =>
      new Map(card.getAllInputs().map(({ id, renderedElement }) => [id ?? '', fieldsIn(renderedElement)])),
    getNewInputs: () => Object.entries(readInputs()).flatMap(([id, value]) => (value === firstInputs[id] ? [] : id)),
    getToggled: () => new Map([...toggled].map((id) => [id, card.getElementById(id)?.isVisible ?? true])),
    toggle(parts) {
      for (const [id, isVisible] of parts) {
        toggled.add(id);
        Object.assign(card.getElementById(id) ?? {}, { isVisible });
      }
    },
    end,
    enhance({ tableCopyLabel, fallbackFinalized }) {
      const updateTables = () => {
        for (const update of tables) update(tableCopyLabel);
      };
      card.onElementVisibilityChanged = updateTables;
      updateTables();
      undoFallback?.();
      undoFallback = fallbackFinalized ? applyAgentProgressFallbackVisual(element) : undefined;
    },
  };
}

function parse(source: JsonObject, interactive: boolean) {
  const card = new AdaptiveCard();
  const elements = new Map<JsonObject, CardElement>();
  const dataOf = new Map<Action, unknown>();
  const context = createZunoSerializationContext();
  context.onParseElement = (element, json) => {
    elements.set(json, element);
  };
  context.onParseAction = (action, json) => {
    dataOf.set(action, json.data);
    // Every action is a button. The others would wait in a menu that the renderer opens outside the card.
    action.mode = 'primary';
    if (!(action instanceof SubmitAction)) return;
    // It may be a text or a number, into which the renderer would try to write the inputs.
    action.data = undefined;
    // No complaints about fields that nobody can fill in.
    if (!interactive) action.associatedInputs = 'none';
  };
  card.parse(source, context);
  return { card, elements, dataOf };
}

/** That of its dates: the card's if it is a known one, else the client's. The renderer itself finds it every second time. */
function languageOf({ lang }: JsonObject): string {
  const own = i18n.getLocale();
  try {
    return Intl.DateTimeFormat.supportedLocalesOf([textOf(lang), own])[0] ?? own;
  } catch {
    return own;
  }
}

/** Those that the action sends and that have both a text and a pattern for it. */
function fieldsToTry(action: SubmitAction): PatternInput[] {
  const inputs: unknown[] = Object.values(action.getReferencedInputs() ?? {});
  return inputs.filter((input) => input instanceof PatternInput).filter(({ regex, value }) => regex && value);
}

function draw(card: AdaptiveCard, source: JsonObject): HTMLElement | undefined {
  showsAsTyped = isCardTooCostlyToParse(source);
  try {
    return card.render();
  } finally {
    showsAsTyped = false;
  }
}

function disableInputs(drawing: HTMLElement): void {
  for (const field of fieldsIn(drawing)) field.disabled = true;
}

function fieldsIn(drawing: HTMLElement | undefined): CardField[] {
  return [...(drawing?.querySelectorAll<CardField>('input, select, textarea') ?? [])];
}

/** The renderer sizes each row alone. As tracks of one grid, the columns can make room for their longest word. */
function sizeColumns(table: Table): void {
  const tracks = Array.from({ length: table.getColumnCount() }, (_, index) => {
    const { unit, physicalSize } = table.getColumnAt(index).width;
    return unit === SizeUnit.Pixel ? `${physicalSize}px` : `minmax(min-content, ${physicalSize}fr)`;
  });
  table.renderedElement?.style.setProperty('grid-template-columns', tracks.join(' '));
}

/** A copy holds what shows at that moment, also after a toggle. */
function frameTables(elements: Map<JsonObject, CardElement>, onCopy: (text: string) => void) {
  const isShown = (json: JsonObject) => elements.get(json)?.isVisible ?? json.isVisible !== false;
  return [...elements].flatMap(([json, element]) =>
    element instanceof Table && element.renderedElement
      ? [attachTableCopyButton(element.renderedElement, () => extractTableText(json, isShown), onCopy)]
      : [],
  );
}

// A card is drawn only when it keeps to a closed subset of the Adaptive Cards format.
import { isSafeUrl } from '@/framework/format/security';
import { utf8Length } from '@/framework/format/utf8Length';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { RenderBudget } from './renderBudget';

/**
 * Counted in UTF-8 bytes, not in characters, and the limit itself still passes.
 */
const MAX_COPY_BYTES = 4096;

/** Its message is for whoever debugs a card; the user sees the card's plain text. */
class ZunoInvalidCard extends Error {}

/**
 * Made anew for each card and handed down through the whole walk, so nodes, ids and targets are
 * counted over the card and not per branch.
 */
interface Context {
  budget: RenderBudget;
  /**
   * Without it, inputs and submit actions make a card invalid; links, copying and toggling stay
   * allowed.
   */
  allowInteractive: boolean;
  /**
   * Ids of elements and of submit actions together, since they share one namespace.
   */
  seenIds: Set<string>;
  /** The ids of elements. A submit action has an id too, but can't be shown or hidden. */
  targetableIds: Set<string>;
  /**
   * Gathered during the walk and looked up at its end.
   */
  toggleTargets: string[];
}

/**
 * Walks the card from the top; the first broken rule throws and ends the walk. The caller learns
 * only whether the card passed. A card without a body or actions passes.
 */
export function validateCardForZuno(card: unknown, { allowInteractive = false } = {}): { ok: boolean } {
  const context: Context = {
    budget: new RenderBudget(),
    allowInteractive,
    seenIds: new Set(),
    targetableIds: new Set(),
    toggleTargets: [],
  };
  try {
    demand(isJsonObject(card) && card.type === 'AdaptiveCard', 'not an AdaptiveCard');
    validateOptionalAction(card.selectAction, context);
    validateElements(card.body, context);
    validateActions(card.actions, context);
    // Only now, since a toggle may name an element that comes after it.
    const targetsExist = context.toggleTargets.every((id) => context.targetableIds.has(id));
    demand(targetsExist, 'ToggleVisibility target does not exist');
    return { ok: true };
  } catch {
    // Takes in every error, not only the class above, so an unexpected one refuses the card too.
    return { ok: false };
  }
}

// Elements

function validateElements(elements: unknown, context: Context): void {
  // The whole list is counted before its first element is looked at, so a list that is too long
  // costs no further checks.
  for (const element of nodesOf(elements, context)) validateElement(element, context);
}

function validateElement(element: unknown, context: Context): void {
  demand(isJsonObject(element) && typeof element.type === 'string', 'malformed element');
  registerElement(element, context);
  // A Map finds only what was put in. On a plain object a type such as "constructor" would hit an
  // inherited member.
  const validate = ELEMENT_RULES.get(element.type);
  demand(validate, 'unsupported element');
  validate(element, context);
}

/**
 * The closed set of elements: a type without an entry makes the whole card invalid. The common
 * checks of id and visibility have already run, so a text block has nothing left to check. Facts
 * are only counted.
 */
const ELEMENT_RULES = new Map<string, (element: JsonObject, context: Context) => void>([
  ['TextBlock', () => {}],
  ['RichTextBlock', validateRichText],
  ['Image', (image, context) => validateOptionalAction(image.selectAction, context)],
  ['ImageSet', validateImageSet],
  ['FactSet', (set, context) => nodesOf(set.facts, context)],
  ['ActionSet', (set, context) => validateActions(set.actions, context)],
  ['Container', validateBox],
  ['ColumnSet', validateColumnSet],
  ['Table', validateTable],
  ['Input.Text', validateInput],
  ['Input.Toggle', validateInput],
  ['Input.ChoiceSet', validateInput],
  ['Input.Number', validateInput],
  ['Input.Date', validateInput],
  ['Input.Time', validateInput],
]);

function validateRichText({ inlines }: JsonObject, context: Context): void {
  for (const inline of nodesOf(inlines, context)) {
    demand(isJsonObject(inline) && inline.type === 'TextRun', 'unsupported rich text inline');
    validateOptionalAction(inline.selectAction, context);
  }
}

/**
 * These images don't pass through validateElement, so they are registered here, which lets a
 * toggle name them.
 */
function validateImageSet({ images }: JsonObject, context: Context): void {
  for (const image of nodesOf(images, context)) {
    demand(isJsonObject(image) && image.type === 'Image', 'malformed image set image');
    registerElement(image, context);
    validateOptionalAction(image.selectAction, context);
  }
}

/** A container, a column or a table's cell. */
function validateBox({ items, selectAction }: JsonObject, context: Context): void {
  // The box's own action is checked within its level, before its items.
  oneLevelDown(context, () => {
    validateOptionalAction(selectAction, context);
    validateElements(items, context);
  });
}

/**
 * Takes one level for itself, and validateBox takes another for each column. Columns side by side
 * don't add up, since each gives its level back.
 */
function validateColumnSet({ columns, selectAction }: JsonObject, context: Context): void {
  oneLevelDown(context, () => {
    validateOptionalAction(selectAction, context);
    for (const column of nodesOf(columns, context)) {
      demand(isJsonObject(column), 'malformed column');
      // A column may leave out its type, but may not claim another.
      demand(column.type === undefined || column.type === 'Column', 'unsupported column');
      registerElement(column, context);
      validateBox(column, context);
    }
  });
}

/**
 * Rows take nodes but no level; a cell takes both. Two columns and one row of two cells cost five
 * nodes besides the table itself.
 */
function validateTable(table: JsonObject, context: Context): void {
  oneLevelDown(context, () => {
    const columns = nodesOf(table.columns, context);
    // Without this, a table with no columns and rows with no cells would pass the comparison of
    // counts below.
    demand(columns.length > 0, 'Table columns required');
    demand(columns.every(isJsonObject), 'malformed table column');
    for (const row of nodesOf(table.rows, context)) {
      demand(isJsonObject(row), 'malformed table row');
      registerElement(row, context);
      const cells = nodesOf(row.cells, context);
      // A short row is not filled up and a long one not cut: either refuses the card.
      demand(cells.length === columns.length, 'Table row cell count mismatch');
      for (const cell of cells) {
        demand(isJsonObject(cell), 'malformed table cell');
        registerElement(cell, context);
        validateBox(cell, context);
      }
    }
  });
}

function validateInput(input: JsonObject, context: Context): void {
  demand(context.allowInteractive, 'unsupported element (interactive)');
  // registerElement has already claimed the id if there was one. Here it only has to exist;
  // claiming it again would report a duplicate.
  demand(isId(input.id), 'interactive element missing id');
  // Choices count as nodes, so a long list of them uses up the card's budget.
  if (input.type === 'Input.ChoiceSet') nodesOf(input.choices, context);
  validateOptionalAction(input.inlineAction, context);
}

// Actions

function validateActions(actions: unknown, context: Context): void {
  for (const action of nodesOf(actions, context)) validateAction(action, context);
}

function validateOptionalAction(action: unknown, context: Context): void {
  // Wrapped in a list so that a single action costs a node like those in a list. Null counts as
  // absent.
  if (action != null) validateActions([action], context);
}

function validateAction(action: unknown, context: Context): void {
  demand(isJsonObject(action), 'unsupported action');
  // Where interaction is not allowed, a submit action falls through to the last branch and is
  // refused there like an unknown type.
  if (action.type === 'Action.Submit' && context.allowInteractive) {
    demand(isId(action.id), 'interactive element missing id');
    // Claimed but not made targetable, so a toggle that names a submit action fails at the end.
    claimId(action.id, context);
  } else if (action.type === 'Action.ToggleVisibility') {
    const targets = listOf(action.targetElements);
    demand(targets.length > 0, 'ToggleVisibility targetElements required');
    for (const target of targets) validateToggleTargetElement(target, context);
  } else if (action.type === 'Action.CopyToClipboard') {
    validateCopyToClipboardAction(action);
  } else {
    demand(action.type === 'Action.OpenUrl', 'unsupported action');
    demand(typeof action.url === 'string' && isSafeUrl(action.url), 'Action.OpenUrl has unsafe/missing url');
  }
}

/**
 * A target is either a bare id or an object with an elementId: "a" and { elementId: "a" } come to
 * the same.
 */
function validateToggleTargetElement(target: unknown, context: Context): void {
  const { elementId, isVisible } = isJsonObject(target) ? target : { elementId: target, isVisible: undefined };
  demand(isId(elementId), 'malformed ToggleVisibility target');
  demand(isOptionalFlag(isVisible), 'ToggleVisibility target isVisible must be boolean');
  context.toggleTargets.push(elementId);
}

/**
 * An empty text passes. A title may be absent, but null is refused.
 */
function validateCopyToClipboardAction({ text, title }: JsonObject): void {
  demand(typeof text === 'string', 'CopyToClipboard text required');
  demand(utf8Length(text) <= MAX_COPY_BYTES, 'CopyToClipboard text too large');
  demand(title === undefined || typeof title === 'string', 'CopyToClipboard title must be string');
}

// Ids and the budget

function registerElement({ id, isVisible }: JsonObject, context: Context): void {
  demand(isOptionalFlag(isVisible), 'isVisible must be boolean');
  // An element without an id is fine, but it can't be a target.
  if (id == null) return;
  // An id that is given must not be blank: "  " is refused, not treated as absent.
  demand(isId(id), 'element missing id');
  claimId(id, context);
  context.targetableIds.add(id);
}

/**
 * Ids are compared as written, so "a" and "a " are two different ones.
 */
function claimId(id: string, { seenIds }: Context): void {
  demand(!seenIds.has(id), 'duplicate id in frame');
  seenIds.add(id);
}

/** The members of a structural list, each counted as a node. */
function nodesOf(value: unknown, { budget }: Context): unknown[] {
  const nodes = listOf(value);
  // Stops at the first node over the limit. Nodes are never given back, unlike levels, so the sum
  // covers the whole card.
  const fits = nodes.every(() => budget.consume());
  demand(fits, 'node count exceeded');
  return nodes;
}

function listOf(value: unknown): unknown[] {
  // A missing or null list counts as empty; any other value that isn't an array is refused.
  const list = value ?? [];
  demand(Array.isArray(list), 'structural field must be an array');
  return list;
}

function oneLevelDown({ budget }: Context, validate: () => void): void {
  demand(budget.enter(), 'depth exceeded');
  validate();
  // Skipped when a check throws, which does no harm: the card is then refused and its context is
  // not used again.
  budget.leave();
}

function isId(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

function isOptionalFlag(value: unknown): boolean {
  // Null is not a flag, and neither is the text "false".
  return value === undefined || typeof value === 'boolean';
}

/**
 * Throws on any falsy condition, and tells the compiler that the condition holds afterwards. The
 * checks that follow rely on this narrowing.
 */
function demand(condition: unknown, reason: string): asserts condition {
  if (!condition) throw new ZunoInvalidCard(reason);
}

/*
 * Builds the payloads of the cards, as Adaptive Cards made from a few small helpers for text,
 * headings and facts. cardPayload wraps each one together with a plain text, which takes the
 * card's place where the bot may not send cards. The builders keep no state: a changed card is a
 * new payload. What a user submits comes back through receivedCard, which reads the decision that
 * accessCard put into its buttons.
 */
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { ContentType, textOf } from '../im/protocol';
import type { Payload } from '../store/MessageLog';
import type { CardSubmission } from './bot';

/**
 * Tables came to Adaptive Cards with 1.5, so tableCard rules out a lower number.
 */
const VERSION = '1.5';

export const STEPS = ['Fetch the sources', 'Run the tests', 'Publish the build'];

const DEPLOYS = [
  ['Service', 'Version', 'State'],
  ['web', '2.4.1', 'Live'],
  ['api', '1.9.0', 'Rolling out'],
];

/**
 * The card's own fields are spread last and would win over the type and version set here.
 */
export function cardPayload(plain: string, card: JsonObject, profile: 'zuno/v1' | 'zuno/v2' = 'zuno/v1'): Payload {
  return {
    type: ContentType.interactiveCard,
    card: { type: 'AdaptiveCard', version: VERSION, ...card },
    plain,
    card_version: VERSION,
    profile,
  };
}

/**
 * Returns a copy; the payload passed in stays as it was.
 */
export function inKilnLook(payload: Payload): Payload {
  return { ...payload, render_profile: 'zuno-chat/v1' };
}

/**
 * Fields in more come last, so they can also replace the wrapping.
 */
const text = (words: string, more?: JsonObject) => ({ type: 'TextBlock', text: words, wrap: true, ...more });
const heading = (words: string) => text(words, { size: 'Medium', weight: 'Bolder' });
const facts = (pairs: string[][]) => ({ type: 'FactSet', facts: pairs.map(([title, value]) => ({ title, value })) });

function headerWith(title: string, aside: JsonObject): JsonObject {
  const columns = [
    { type: 'Column', width: 'stretch', items: [heading(title)] },
    { type: 'Column', width: 'auto', verticalContentAlignment: 'Center', items: [aside] },
  ];
  return { type: 'ColumnSet', columns };
}

export function formCard(): Payload {
  // The values are the titles in lower case, and the choice set's preset "normal" must equal one
  // of them.
  const choices = ['Normal', 'Urgent'].map((title) => ({ title, value: title.toLowerCase() }));
  const body = [
    heading('New task'),
    { type: 'Input.Text', id: 'title', label: 'Title', isRequired: true, errorMessage: 'A task needs a title.' },
    { type: 'Input.ChoiceSet', id: 'priority', label: 'Priority', style: 'expanded', value: 'normal', choices },
  ];
  const actions = [{ type: 'Action.Submit', id: 'send', title: 'Send', style: 'positive' }];
  return cardPayload('New task: what is its title, and how urgent is it?', { body, actions }, 'zuno/v2');
}

export function tableCard(): Payload {
  const rows = DEPLOYS.map((row) => ({
    type: 'TableRow',
    cells: row.map((cell) => ({ type: 'TableCell', items: [text(cell)] })),
  }));
  // One column for each of the three cells in a row of DEPLOYS; a further cell there needs a
  // further column here.
  const table = { type: 'Table', columns: [{ width: 1 }, { width: 1 }, { width: 1 }], rows };
  // The plain text leaves out the row of column titles and has lines such as "web · 2.4.1 · Live".
  const plain = ['Deploys', ...DEPLOYS.slice(1).map((row) => row.join(' · '))].join('\n');
  return cardPayload(plain, { body: [heading('Deploys'), table] });
}

export function accessCard(): Payload {
  const request = { request_id: 'R-1042', actor: 'Tom Hale', doc_title: 'Deploy runbook' };
  // The decision serves as the button's id and also travels in data, where receivedCard looks for
  // it. The request's fields go along, so a submission tells by itself which request it decides.
  const decide = (decision: string, title: string, style: string) => ({
    type: 'Action.Submit',
    id: decision,
    title,
    style,
    data: { owner: 'docs', action_type: 'access_request.decision', decision, ...request },
  });
  const body = [
    headerWith('Document access request', text('Waiting', { id: 'zuno-badge-warning-state', size: 'Small' })),
    facts([
      ['From', request.actor],
      ['Document', request.doc_title],
    ]),
    { type: 'Input.Text', id: 'deny_reason', isVisible: false },
  ];
  const actions = [decide('deny', 'Deny', 'destructive'), decide('approve', 'Approve', 'positive')];
  return cardPayload(`${request.actor} asks to read “${request.doc_title}”.`, { body, actions }, 'zuno/v2');
}

/** With so many steps done, and the next one running. */
export function progressCard(done: number): Payload {
  const title = done < STEPS.length ? '⏳ Deploying' : '✅ Deployed';
  const count = `${done} of ${STEPS.length}`;
  // Shows the finished steps and the running one, but none after it. With done = 1 the first step
  // is ticked and the second has the hourglass and the accent. With done = 3 the slice simply ends
  // at the third step, and no index equals done, so nothing is accented.
  const items = STEPS.slice(0, done + 1).map((step, index) => ({
    type: 'Container',
    spacing: 'None',
    ...(index === done && { style: 'accent' }),
    items: [text(`${index < done ? '✅' : '⏳'} ${step}`)],
  }));
  return cardPayload(`${title}: ${count}`, {
    metadata: { zuno_layout: 'agent_progress_v1' },
    body: [headerWith(title, text(count, { isSubtle: true })), { type: 'Container', id: 'timeline_detail', items }],
  });
}

export function receivedCard({ data, inputs }: CardSubmission): Payload {
  // The data comes from outside and may be no object at all; the line with the decision is then
  // left out.
  const decision = isJsonObject(data) ? textOf(data.decision) : '';
  // An input left empty shows a dash, so that its row is not blank.
  const pairs = Object.entries(inputs).map(([id, value]) => [id, value || '—']);
  const body = [heading('Received'), ...(decision ? [text(`Decision: ${decision}`)] : []), facts(pairs)];
  return cardPayload(['Received', ...pairs.map((pair) => pair.join(': '))].join('\n'), { body });
}

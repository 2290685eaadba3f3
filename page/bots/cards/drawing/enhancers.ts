// What the card format has no words for is added to the finished drawing.
const RUNNING_STEP_GLYPH = '⏳';
const FALLBACK_STEP_GLYPH = '⚠\uFE0F';
const AGENT_PROGRESS_FALLBACK_CLASS = 'vz-interactive-card-progress--fallback';

const TIMELINE = '[data-card-id="timeline_detail"]';
const CHOICE_ROW = ':is(.ac-choiceSetInput-expanded, .ac-choiceSetInput-multiSelect) > *';

/** Makes steps of the containers in a progress card's timeline. One that the card has coloured tells a status. */
export function enhanceAgentProgressLayout(drawing: HTMLElement): void {
  for (const step of drawing.querySelectorAll<HTMLElement>(`${TIMELINE} > .ac-container`)) {
    step.classList.add('vz-interactive-card-progress-step');
    if (['', 'transparent'].includes(step.style.backgroundColor)) continue;
    step.classList.add('vz-interactive-card-progress-step--status');
    step.style.removeProperty('background-color');
    step.style.removeProperty('padding');
  }
}

/** Shows the running steps of a timeline as broken off. The answered function takes that back. */
export function applyAgentProgressFallbackVisual(drawing: HTMLElement): () => void {
  const timeline = drawing.querySelector(TIMELINE);
  const running = timeline ? textNodesUnder(timeline).filter(({ data }) => data.includes(RUNNING_STEP_GLYPH)) : [];
  const written = new Map(running.map((node) => [node, node.data]));
  timeline?.classList.add(AGENT_PROGRESS_FALLBACK_CLASS);
  for (const node of running) node.data = node.data.replaceAll(RUNNING_STEP_GLYPH, FALLBACK_STEP_GLYPH);
  return () => {
    timeline?.classList.remove(AGENT_PROGRESS_FALLBACK_CLASS);
    for (const [node, text] of written) node.data = text;
  };
}

function textNodesUnder(node: Node): Text[] {
  return node instanceof Text ? [node] : [...node.childNodes].flatMap(textNodesUnder);
}

/** A click anywhere in the row of a choice picks it. A disabled one takes no click. */
export function enhanceKilnChoiceCardHitAreas(drawing: HTMLElement): void {
  drawing.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element) || target.closest('input, label')) return;
    target.closest(CHOICE_ROW)?.querySelector('input')?.click();
  });
}

/** Puts a drawn table into a frame with a copy button. The answered function keeps the frame in step with it. */
export function attachTableCopyButton(
  table: HTMLElement,
  readText: () => string,
  onCopy: (text: string) => void,
): (label: string) => void {
  const frame = create('div', 'vz-interactive-card-table-frame');
  const header = create('div', 'vz-interactive-card-table-header');
  const button = Object.assign(create('button', 'vz-interactive-card-table-copy'), { type: 'button' });
  button.addEventListener('click', (event) => {
    // The table may lie in a container that has an action of its own.
    event.stopPropagation();
    onCopy(readText());
  });
  table.replaceWith(frame);
  header.append(button);
  frame.append(header, table);

  return (label) => {
    button.textContent = label;
    frame.hidden = table.style.display === 'none';
    header.hidden = readText() === '';
  };
}

function create(tag: 'div' | 'button', className: string): HTMLElement {
  return Object.assign(document.createElement(tag), { className });
}

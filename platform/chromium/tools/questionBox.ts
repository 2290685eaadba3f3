/*
 * Builds a dialog out of a question and reports what the user chose. The buttons and the Escape
 * key end in the same `answer` message, which carries a button's index together with the current
 * state of the checkbox and the text field. Separately, `fit` messages tell the host how high the
 * form is, so they can come before the answer and more than once.
 */
import type { Answer, BridgeHost, Question } from '../../types';

export interface BoxQuestion extends Question {
  /** Shows a text field that begins with this text. */
  text?: string;
}

export interface BoxAnswer extends Answer {
  text: string;
}

export const QUESTION_BOX_STYLE = `
  :root { color-scheme: light dark; font: 14px/22px system-ui, sans-serif; }
  body { margin: 0; }
  form { display: grid; gap: 12px; padding: 24px; overflow-wrap: anywhere; }
  h1, p { margin: 0; white-space: pre-wrap; }
  h1 { font: inherit; font-weight: 600; }
  /* An endless link must push neither the question nor the buttons off the screen. */
  p { max-height: 8lh; overflow-y: auto; opacity: 0.75; }
  label { display: flex; gap: 8px; align-items: baseline; }
  footer { display: flex; flex-wrap: wrap; gap: 8px; justify-content: end; margin-top: 8px; }
  button, input[type='text'] { padding: 4px 12px; border: 1px solid #8886; border-radius: 6px; font: inherit; }
  button { min-width: 80px; background: none; }
  button[type='submit'] { background: CanvasText; color: Canvas; }
  :focus-visible { outline: 2px solid Highlight; outline-offset: 1px; }`;

/** Runs in the box's document. Texts only ever become text nodes. */
export function drawQuestionBox(host: BridgeHost, question: BoxQuestion): void {
  function make<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, fields?: Partial<HTMLElementTagNameMap[Tag]>) {
    const element = document.createElement(tag);
    Object.assign(element, fields);
    return element;
  }

  // Checkbox and field are created even when the question has neither, and are merely left out of
  // the form. So `answer` can read both without a check: a box without a checkbox reports
  // `checked` as false.
  const checkbox = make('input', { type: 'checkbox', checked: question.checkbox?.checked ?? false });
  const field = make('input', { type: 'text', value: question.text ?? '', ariaLabel: question.message });
  const answer = (button: number) => host.send('answer', { button, checked: checkbox.checked, text: field.value });
  // A button's place in the list is its number in the answer. The default one becomes the submit
  // button, which the browser clicks when Enter is pressed in the text field.
  const buttons = question.buttons.map((textContent, index) =>
    make('button', {
      textContent,
      type: index === question.defaultButton ? 'submit' : 'button',
      onclick(event) {
        // The default action of a submit button would send the form and load the document anew.
        event.preventDefault();
        answer(index);
      },
    }),
  );

  const form = make('form', { role: 'alertdialog', ariaLabel: question.title });
  form.append(make('h1', { textContent: question.message }));
  if (question.detail) form.append(make('p', { textContent: question.detail }));
  if (question.text !== undefined) form.append(field);
  // `appendChild` returns the new label. With the checkbox inside it, a click on the text toggles
  // it too.
  if (question.checkbox) form.appendChild(make('label')).append(checkbox, question.checkbox.label);
  form.appendChild(make('footer')).append(...buttons);

  document.title = question.title;
  document.body.append(form);
  // Focus works on elements that are in the document, so this has to follow the `append` above.
  (question.text === undefined ? buttons[question.defaultButton] : field)?.focus();
  window.addEventListener('keydown', ({ key }) => key === 'Escape' && answer(question.cancelButton));

  // The observer also reports once when it starts, which sends the first height. Later reports
  // follow a change of size, such as text that wraps differently. `offsetHeight` includes the
  // form's padding.
  new ResizeObserver(() => host.send('fit', form.offsetHeight)).observe(form);
}

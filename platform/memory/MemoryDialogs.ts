/*
 * Plays the dialogs without showing any: each error and question is recorded, then the replaceable
 * functions decide the result. The folder chooser just returns `folder`, where undefined stands
 * for a cancelled choice.
 */
import type { Answer, Dialogs, PlatformWindow, Question } from '../types';

/** Replace `answer`, `folder` or `dismissError` to play the user, who by default dismisses everything at once. */
export class MemoryDialogs implements Dialogs {
  readonly errors: { title: string; message: string }[] = [];
  readonly questions: (Question & { parent: PlatformWindow | undefined })[] = [];
  answer = (question: Question): Answer | Promise<Answer> => ({ button: question.cancelButton, checked: false });
  folder: string | undefined;
  dismissError = (): Promise<void> => Promise.resolve();

  showError(title: string, message: string): Promise<void> {
    this.errors.push({ title, message });
    return this.dismissError();
  }

  async ask(parent: PlatformWindow | undefined, question: Question): Promise<Answer> {
    // Recorded before the answer is asked for, so a test can inspect a question that is still
    // open.
    this.questions.push({ ...question, parent });
    return this.answer(question);
  }

  async chooseFolder(): Promise<string | undefined> {
    return this.folder;
  }
}

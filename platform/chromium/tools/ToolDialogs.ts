/*
 * Asks the user questions and lets them choose folders and save paths. Messages go through a small
 * tool window, and so do path questions when zenity is missing; there the user types the path.
 * Both kinds end in #showBox, which turns a closed window into the cancel button, so callers get
 * an answer in that case too.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute } from 'node:path';
import { hasZenity, zenityChoose } from '../../linux/zenity';
import type { Answer, Dialogs, PlatformWindow, Question } from '../../types';
import { ChromiumWindow } from '../ChromiumWindow';
import { type BoxAnswer, type BoxQuestion, drawQuestionBox, QUESTION_BOX_STYLE } from './questionBox';
import type { ToolWindows } from './ToolWindows';
import type { Words } from './words';

type Parent = PlatformWindow | undefined;

/** Small windows of the browser; for files and folders the desktop's own chooser, where zenity is installed. */
export class ToolDialogs implements Dialogs {
  readonly #tools: ToolWindows;
  readonly #words: Words;

  constructor(tools: ToolWindows, words: Words) {
    this.#tools = tools;
    this.#words = words;
  }

  async showError(title: string, message: string): Promise<void> {
    await this.ask(undefined, { title, message, buttons: [this.#words.ok], defaultButton: 0, cancelButton: 0 });
  }

  async ask(parent: Parent, question: Question): Promise<Answer> {
    const { button, checked } = await this.#showBox(parent, question);
    // Leaves out the box's `text`, which is not part of an Answer.
    return { button, checked };
  }

  async chooseFolder(parent: Parent): Promise<string | undefined> {
    const title = this.#words.chooseFolder;
    if (hasZenity()) return zenityChoose(title, ['--directory']);
    const folder = await this.#askForPath(parent, title, homedir());
    // A typed folder need not exist yet, so it is made before the caller gets it.
    if (folder) await mkdir(folder, { recursive: true });
    return folder;
  }

  async chooseSavePath(parent: Parent, defaultPath: string): Promise<string | undefined> {
    const { saveAs: title, fileExists, replace } = this.#words;
    // A chooser ignores a default whose folder is missing, and the file's name with it.
    await mkdir(dirname(defaultPath), { recursive: true }).catch(() => {});
    if (hasZenity()) return zenityChoose(title, ['--save', '--confirm-overwrite', `--filename=${defaultPath}`]);

    const path = await this.#askForPath(parent, title, defaultPath);
    // Returns undefined after a cancel, and a path that is still free without a further question.
    if (!path || !existsSync(path)) return path;
    const { button } = await this.ask(parent, { ...this.#choice(title, replace), message: fileExists, detail: path });
    // Button 1 is 'replace'. Any other answer, a closed window included, asks again with the
    // refused path filled in.
    return button === 1 ? path : this.chooseSavePath(parent, path);
  }

  async #askForPath(parent: Parent, title: string, text: string, detail?: string): Promise<string | undefined> {
    // The later defaultButton wins over the 0 from #choice: here button 1 confirms by default,
    // whereas the question about replacing a file keeps cancel as its default.
    const question = { ...this.#choice(title, this.#words.ok), message: title, defaultButton: 1, text, detail };
    const answer = await this.#showBox(parent, question);
    if (answer.button !== 1) return undefined;
    // A relative path such as 'notes/a.png' brings the box back with that text still in it and a
    // hint that the full path is needed. This repeats until the path is absolute or the user
    // cancels.
    return isAbsolute(answer.text)
      ? answer.text
      : this.#askForPath(parent, title, answer.text, this.#words.needsFullPath);
  }

  /**
   * Cancel is button 0 and the action button 1; the checks for 1 in this class rest on that order.
   */
  #choice(title: string, action: string) {
    return { title, buttons: [this.#words.cancel, action], defaultButton: 0, cancelButton: 0 };
  }

  async #showBox(parent: Parent, question: BoxQuestion): Promise<BoxAnswer> {
    const { window, answer } = this.#tools.open<BoxQuestion, BoxAnswer>({
      width: 520,
      height: 240,
      parent: parent instanceof ChromiumWindow ? parent : undefined,
      style: QUESTION_BOX_STYLE,
      draw: drawQuestionBox,
      data: question,
    });
    // A question doesn't outlive its parent: when that closes, the box goes too and counts as
    // cancelled.
    const stopFollowing = parent?.once('closed', () => window.destroy());
    // Stops listening to the parent once the box is answered, or a long-lived parent would gather
    // a listener for each question. Without a parent there is nothing to stop, and finally accepts
    // undefined.
    return (await answer.finally(stopFollowing)) ?? { button: question.cancelButton, checked: false, text: '' };
  }
}

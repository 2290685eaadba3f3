import { closestFirst } from '@/im/message/mentionPicker';
import type { ComposerEditor } from '../editor/ComposerEditor';
import { textNodes } from '../text/inlineNodes';
import { type BotCommand, filterBotCommands, slashFilterOf } from './botCommands';
import { SuggestionList } from './suggestionList';

/** A bot's commands. The menu opens while one is being typed, or by its button. */
export class SlashMenu extends SuggestionList<BotCommand> {
  readonly #editor: ComposerEditor;
  readonly #commands: () => readonly BotCommand[];

  constructor(editor: ComposerEditor, commands: () => readonly BotCommand[]) {
    super();
    this.#editor = editor;
    this.#commands = commands;
  }

  followText(): void {
    const filter = this.#commands().length > 0 ? slashFilterOf(this.#editor.plainText) : undefined;
    if (filter === undefined) this.close();
    else this.#show(filter);
  }

  toggle(): void {
    this.#editor.focus();
    if (this.offer) this.close();
    else this.#show('');
  }

  #show(filter: string): void {
    const found = filterBotCommands(this.#commands(), filter);
    const items = closestFirst(found, filter, ({ command }) => [command.slice(1)]);
    this.open({ items, anchor: () => this.#editor.startRect, choose: ({ command }) => this.#write(command) });
  }

  /** In place of the command at the start. Whatever else was typed stays, as the new one's argument. */
  #write(command: string): void {
    const typed = /^\/\S* ?/.exec(this.#editor.state.doc.nodeAt(1)?.text ?? '')?.[0] ?? '';
    this.#editor.replace({ from: 1, to: 1 + typed.length }, textNodes(`${command} `));
    this.#editor.moveCaretToEnd();
    this.close();
  }
}

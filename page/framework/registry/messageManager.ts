import type { ElementType } from 'react';
import { BuiltInContentType } from '@/imClient/contents';

/** Which cell draws which kind of message. */
export class MessageManager {
  readonly #factories = new Map<number, () => ElementType>();
  #fallback: ((contentType: number) => ElementType | undefined) | undefined;

  registerCell(contentType: number, factory: () => ElementType): void {
    this.#factories.set(contentType, factory);
  }

  /** Asked for the content types that have no cell of their own. */
  registerMessageFactor(fallback: (contentType: number) => ElementType | undefined): void {
    this.#fallback = fallback;
  }

  getCell(contentType: number): ElementType | undefined {
    return (
      this.#factories.get(contentType)?.() ??
      this.#fallback?.(contentType) ??
      this.#factories.get(BuiltInContentType.unknown)?.()
    );
  }
}

import type { UpdateErrorCode, UpdateErrorEvent } from '@shared/desktopRecords';
import { errorMessage } from '../errorMessage';

/** A failure for which the page has a text of its own. */
export class DesktopUpdateError extends Error {
  override readonly name = 'DesktopUpdateError';
  readonly code: UpdateErrorCode;

  constructor(message: string, code: UpdateErrorCode) {
    super(message);
    this.code = code;
  }
}

export function getUpdateErrorPayload(error: unknown, fallbackCode: UpdateErrorCode): UpdateErrorEvent {
  return { message: errorMessage(error), code: error instanceof DesktopUpdateError ? error.code : fallbackCode };
}

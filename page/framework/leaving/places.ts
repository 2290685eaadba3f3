// What the user has begun and not finished, and the one question that every way out asks about it.
import type { ConfirmOptions } from '../controls/ConfirmDialog';
import type { ConfirmHandle } from '../controls/vzConfirm';
import type { TextKey } from '../text/i18n';

/** The work alone is closed, or the place around it is left, or the user signs out, which erases all that was kept. */
export type WayOut = 'close' | 'leave' | 'signOut';

/** What takes the work along without a question: only its own view goes, or its whole place, or the page. */
export type Loss = 'view' | 'place' | 'page';

export interface UnfinishedWork {
  /** What would be lost, for a question about several things. */
  name: TextKey;
  isUnfinished(): boolean;
  /** Nobody is asked about what is being saved. It is kept when its view goes, since the service may still refuse it. */
  readonly isSaving?: boolean;
  /** It comes back by itself once its place was left, or even after the page has ended. */
  outlives?: 'place' | 'page';
  /** A question in words of its own. Nothing when the work is about to be done, and will call `leave` itself. */
  ask?(leave: () => void, way: WayOut): ConfirmOptions | undefined;
  /** The user gives it up. */
  drop?(): void;
  /** Nobody could be asked: stores what can be stored. */
  keep?(loss: Loss): unknown;
}

type AskToLeave = (losses: readonly UnfinishedWork[], way: WayOut, leave: () => void) => ConfirmHandle | undefined;

let questionCode: { whenLoaded(): Promise<{ askToLeave: AskToLeave }>; fetchAhead(): void } | undefined;

/** The question is a dialog, and so stands in a place itself. Its code is therefore handed in from above. */
export function askBy(code: typeof questionCode): void {
  questionCode = code;
}

/** In the order of their beginning. What was given up or kept is no longer there. */
const held = new Map<UnfinishedWork, Place>();

/** The way out that waits for an answer. */
let wish: { losses: readonly UnfinishedWork[]; question?: ConfirmHandle } | undefined;

/** A part of the window that goes as a whole, with everything that stands in it. */
export class Place {
  readonly #outer: Place | undefined;

  constructor(outer?: Place) {
    this.#outer = outer;
  }

  /** Answers how to let go. What is unfinished even then has lost its place without a question, and is kept. */
  hold(work: UnfinishedWork): () => void {
    held.set(work, this);
    questionCode?.fetchAhead();
    return () => {
      if (wish?.losses.includes(work)) withdrawQuestion();
      if (held.delete(work) && mayBeLost(work)) void work.keep?.('view');
    };
  }

  /** Does what ends the place: at once when that loses nothing, else only after the user has agreed. */
  leave(proceed: () => void): void {
    settle(
      this.#unfinished().filter(({ outlives }) => !outlives),
      'leave',
      proceed,
    );
  }

  /** The place goes, and nobody can be asked. Settles when everything that can be kept is stored. */
  async end(loss: Loss = 'place'): Promise<void> {
    const losses = this.#held(mayBeLost);
    for (const work of losses) held.delete(work);
    await Promise.allSettled(losses.map((work) => work.keep?.(loss)));
  }

  /** For the end of the page, where the browser asks in its own words. */
  get isLostWithPage(): boolean {
    return this.#held(mayBeLost).some(({ outlives }) => outlives !== 'page');
  }

  /** Nothing that was kept outlives it. */
  signOut(proceed: () => void): void {
    settle(this.#unfinished(), 'signOut', proceed);
  }

  #unfinished(): UnfinishedWork[] {
    return this.#held((work) => work.isUnfinished());
  }

  #held(isMeant: (work: UnfinishedWork) => boolean): UnfinishedWork[] {
    return [...held].filter(([work, place]) => this.contains(place) && isMeant(work)).map(([work]) => work);
  }

  contains(place: Place | undefined): boolean {
    return place !== undefined && (place === this || this.contains(place.#outer));
  }
}

const mayBeLost = (work: UnfinishedWork) => work.isUnfinished() || work.isSaving === true;

/** The document. It ends with a reload, the window, the program or the session. */
export const wholePage = new Place();

/** The large pane of the main window, with the dialogs that were opened from it. Most ways lead out of it. */
export const rightPane = new Place(wholePage);

/** Closes the work itself, after the same question. */
export function closeWork(work: UnfinishedWork, proceed: () => void): void {
  settle(held.has(work) && work.isUnfinished() ? [work] : [], 'close', proceed);
}

/** A newer wish takes the place of one that is still unanswered. */
function settle(losses: readonly UnfinishedWork[], way: WayOut, proceed: () => void): void {
  if (losses.length === 0) {
    proceed();
    return;
  }
  withdrawQuestion();
  const own: typeof wish = { losses };
  wish = own;
  const leave = () => {
    if (wish !== own) return;
    wish = undefined;
    for (const work of losses) {
      held.delete(work);
      work.drop?.();
    }
    proceed();
  };
  void questionCode?.whenLoaded().then(({ askToLeave }) => {
    if (wish === own) own.question = askToLeave(losses, way, leave);
  });
}

function withdrawQuestion(): void {
  wish?.question?.destroy();
  wish = undefined;
}

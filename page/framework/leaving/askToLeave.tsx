/*
 * Filters the work that is still unfinished, then leaves at once, lets a single piece of work put
 * its own question, or lists everything in a general one. The caller's leave runs directly only in
 * the first case; otherwise it is handed to the question.
 */
import { type ConfirmHandle, vzConfirm } from '../controls/vzConfirm';
import { writeOn } from '../focus/writing';
import { t } from '../text/i18n';
import type { UnfinishedWork, WayOut } from './places';

/** One question, however much is unfinished. Answers nothing where none is needed. */
export function askToLeave(
  losses: readonly UnfinishedWork[],
  way: WayOut,
  leave: () => void,
): ConfirmHandle | undefined {
  // An upload may have ended since.
  const [only, ...others] = losses.filter((work) => work.isUnfinished());
  if (!only) {
    leave();
    return undefined;
  }
  writeOn();
  if (only.ask && others.length === 0 && way !== 'signOut') {
    // Without a question no dialog opens, and leaving is up to ask, which was given the callback.
    const question = only.ask(leave, way);
    // A hasty Enter loses nothing.
    return question && vzConfirm({ startsOnCancel: true, ...question });
  }
  // Works with the same translated name share one entry, which also keeps the list keys unique.
  const names = new Set([only, ...others].map(({ name }) => t(name)));
  return vzConfirm({
    title: t('base.leaving.title'),
    content: (
      <div className="vz-modal-confirm__text">
        {t('base.leaving.willBeLost')}
        <ul>
          {[...names].map((name) => (
            <li key={name}>{name}</li>
          ))}
        </ul>
      </div>
    ),
    okText: t(way === 'signOut' ? 'base.leaving.signOut' : 'base.leaving.leave'),
    okType: 'danger',
    cancelText: t('base.leaving.stay'),
    onOk: leave,
  });
}

import type { ReactNode } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { I18nText } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import type { Subscriber } from '@/imClient/records';
import type { SettingsRoute } from '../channelSettings/routeData';

/** A page of choice, as the one who finishes it sees it. */
export interface MemberChoice {
  /** As it is at the moment of reading. */
  readonly selected: Subscriber[];
  /** The Done button is busy until the work has settled. */
  busyWith<Result>(work: Promise<Result>): Promise<Result>;
  close(): void;
}

interface ChoicePage {
  title: TextKey;
  /** For Done with nobody chosen. */
  hint: TextKey;
  draw(onSelect: (members: Subscriber[]) => void): ReactNode;
  onFinish(choice: MemberChoice): unknown;
}

/** Asks before several ticks are lost. A single one is soon made again. */
function HeldChoice({ isUnfinished, children }: { isUnfinished(): boolean; children: ReactNode }) {
  useUnfinishedWork({ name: 'base.leaving.form', isUnfinished });
  return children;
}

/** Pushes a page on which members are chosen. All pages share one Done button, so only the one on top may touch it. */
export function pushChoicePage(route: SettingsRoute, { title, hint, draw, onFinish }: ChoicePage): void {
  let isBusy = false;
  const isOnTop = () => route.topConfig() === config;

  function showState(): void {
    if (!isOnTop()) return;
    route.loading(isBusy);
    route.disable(choice.selected.length === 0);
  }

  function setBusy(busy: boolean): void {
    isBusy = busy;
    showState();
  }

  const choice = {
    selected: [] as Subscriber[],
    busyWith<Result>(work: Promise<Result>) {
      setBusy(true);
      return work.finally(() => setBusy(false));
    },
    close() {
      if (isOnTop()) route.pop();
    },
  };
  const config = {
    title: <I18nText k={title} />,
    showFinishButton: true,
    onFinish() {
      const complain = beginDeed(hint);
      if (choice.selected.length > 0) void onFinish(choice);
      else complain(undefined, { tone: 'warning' });
    },
  };

  const page = draw((members) => {
    choice.selected = members;
    showState();
  });
  const isUnfinished = () => !isBusy && choice.selected.length > 1;
  route.push(<HeldChoice isUnfinished={isUnfinished}>{page}</HeldChoice>, config);
  showState();
}

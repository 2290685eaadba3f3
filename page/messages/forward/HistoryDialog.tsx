import { ArrowLeft, X } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { toast } from '@/framework/controls/toast';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { HistoryList } from './HistoryList';
import { historyTitle } from './historyTexts';
import type { MergeforwardContent } from './mergeforwardContent';
import './forward.css';

const MAX_NESTED_DEPTH = 10;

interface HistoryDialogProps {
  root: MergeforwardContent;
  onClose(): void;
  onMentionClick(uid: string): void;
}

/** The messages of a merged forward. One that is nested in it opens in its place, with a way back. */
export function HistoryDialog({ root, onClose, onMentionClick }: HistoryDialogProps) {
  const { t } = useI18n();
  const [stack, setStack] = useState<MergeforwardContent[]>([]);
  const shown = stack.at(-1) ?? root;
  const title = historyTitle(shown);

  // A file of any kind opens beside the chat, which the dialog would cover.
  useEffect(() => subscribeBus('vz:file-preview', onClose), [onClose]);

  function descend(nested: MergeforwardContent) {
    if (stack.length >= MAX_NESTED_DEPTH) toast.info(t('base.mergeForward.maxDepthReached'));
    else setStack([...stack, nested]);
  }

  const header = (
    <header className="vz-history__header">
      {stack.length > 0 && (
        <IconButton
          icon={<ArrowLeft />}
          label={t('base.mergeForward.back')}
          onClick={() => setStack(stack.slice(0, -1))}
        />
      )}
      <h2>
        <CutText>{title}</CutText>
      </h2>
      <IconButton icon={<X />} label={t('base.mergeForward.close')} tooltip={false} onClick={onClose} />
    </header>
  );

  return (
    <VZModal
      visible
      className="vz-history"
      width={480}
      ariaLabel={title}
      header={header}
      options={{ closable: false }}
      onCancel={onClose}
    >
      {[root, ...stack].map((content, level) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: levels come and go at the end
        <Level key={level} covered={level < stack.length}>
          <HistoryList content={content} onDescend={descend} onMentionClick={onMentionClick} />
        </Level>
      ))}
    </VZModal>
  );
}

/** One that is covered comes back as it was left. */
function Level({ covered, children }: { covered: boolean; children: ReactNode }) {
  const scroller = useRef<HTMLDivElement>(null);
  const pressed = useRef<{ element: HTMLElement; top: number; byKey: boolean }>(undefined);

  useEffect(() => {
    if (covered) return;
    // What was pressed last has led away, and pictures above it may have loaded since.
    const left = pressed.current;
    if (left) scroller.current?.scrollBy(0, left.element.getBoundingClientRect().top - left.top);
    // The button that changed the level is gone with it. On the list, the arrow keys scroll.
    (left?.byKey ? left.element : scroller.current)?.focus({ preventScroll: true });
  }, [covered]);

  function notePressed({ target, detail }: MouseEvent) {
    const element = target as HTMLElement;
    pressed.current = { element, top: element.getBoundingClientRect().top, byKey: detail === 0 };
  }

  return (
    <div ref={scroller} className="vz-history__scroller" tabIndex={-1} hidden={covered} onClickCapture={notePressed}>
      {children}
    </div>
  );
}

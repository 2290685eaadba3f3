/*
 * Shows the conversation as rows, with the card of an artifact under the message that brought it.
 * `activeArtifact` picks the one artifact that still counts; its card alone offers actions, and it
 * gets a row at the end if its message isn't in the list. While an answer is under way, a last row
 * shows the agent's steps. `useFollowedEnd` keeps the end in view as rows and steps are added.
 */
import { Sparkles } from 'lucide-react';
import { memo, type ReactNode, useCallback, useLayoutEffect, useRef } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { activeArtifact, isStale, visibleSummaryWorkbenchActions } from '../model/artifacts';
import type {
  ProcessStep,
  SummaryWorkbenchArtifact,
  SummaryWorkbenchMessage,
  SummaryWorkbenchModel,
} from '../protocol/records';
import type { SummaryWorkspaceAction } from '../protocol/wireRecords';
import { ProcessCard } from './ProcessCard';
import { ResultCard } from './ResultCard';
import './ConversationLog.css';

/** Closer to the end than this, one is following the conversation. */
const FOLLOWING_PX = 80;
/**
 * Fills the running card until the first real step arrives.
 */
const FIRST_STEPS: ProcessStep[] = [{ phase: 'understand' }];

interface ConversationLogProps {
  model: SummaryWorkbenchModel;
  /** The agent's work on the message that is under way. */
  steps: ProcessStep[];
  isAnswering: boolean;
  isBusy: boolean;
  onAction(action: SummaryWorkspaceAction): void;
}

/** Typing doesn't reach it, however long it is. */
export const ConversationLog = memo(function ConversationLog(props: ConversationLogProps) {
  const { model, steps, isAnswering, isBusy, onAction } = props;
  const { t } = useI18n();
  // Messages and steps are added up, so that one more of either changes the number and scrolls to
  // the new end.
  const scroller = useFollowedEnd(isAnswering, model.messages.length + steps.length);
  const active = activeArtifact(model);

  const cardOf = (artifact: SummaryWorkbenchArtifact) => {
    // The message id links the two: for the current artifact the model's own record is shown
    // instead of the copy kept with the message. Without an active artifact no card is current, so
    // none has actions.
    const isCurrent = artifact.messageId === active?.messageId;
    const shown = isCurrent ? active : artifact;
    return (
      <ResultCard
        artifact={shown}
        isCurrent={isCurrent}
        isStale={isStale(shown, model)}
        actions={isCurrent ? visibleSummaryWorkbenchActions(shown, model) : []}
        isBusy={isBusy}
        onAction={onAction}
      />
    );
  };
  // Another window may have gone on with the conversation.
  const isElsewhere = active && !model.messages.some(({ id }) => id === active.messageId);

  return (
    <div
      ref={scroller}
      className="vz-workbench-log"
      role="log"
      aria-label={t('summary.workbench.message.conversation')}
    >
      {model.messages.map((message) => (
        <Message key={message.id} {...message}>
          {message.artifact && cardOf(message.artifact)}
        </Message>
      ))}
      {isElsewhere && <Row>{cardOf(active)}</Row>}
      {isAnswering && (
        <Row>
          <ProcessCard status="running" steps={steps.length > 0 ? steps : FIRST_STEPS} />
        </Row>
      )}
    </div>
  );
});

/**
 * A running process is left out here because the log shows the work under way in its last row.
 */
function Message({ role, process, content, children }: SummaryWorkbenchMessage & { children: ReactNode }) {
  return (
    <Row isOwn={role === 'user'}>
      {process && process.status !== 'running' && <ProcessCard {...process} />}
      {content && <p className="vz-workbench-log__text">{content}</p>}
      {children}
    </Row>
  );
}

function Row({ isOwn = false, children }: { isOwn?: boolean; children: ReactNode }) {
  const { t } = useI18n();
  return (
    <article className="vz-workbench-log__row">
      {isOwn ? (
        <VZAvatar src={ZERuv.shared.avatarUser(ZERuv.loginInfo.uid)} />
      ) : (
        <span className="vz-workbench-log__face" aria-hidden>
          <Sparkles />
        </span>
      )}
      <div className="vz-workbench-log__body">
        <b>{t(`summary.workbench.message.${isOwn ? 'user' : 'assistant'}`)}</b>
        {children}
      </div>
    </article>
  );
}

/** Shows what is new, but leaves a reader who has scrolled up where they are until they ask again. */
function useFollowedEnd(isAnswering: boolean, length: number) {
  const scroller = useRef<HTMLDivElement>(null);
  // A ref and not state, since scrolling should not render the log again. It starts as true, so a
  // loaded conversation opens at its end.
  const isFollowing = useRef(true);

  const follow = useCallback(() => {
    if (isFollowing.current) scroller.current?.scrollTo({ top: scroller.current.scrollHeight });
  }, []);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const note = () => {
      // The distance left below the visible part: with a height of 1000, scrolled to 650 and 300
      // visible, 50 is left and the reader is following; scrolled to 500, 200 is left and they are
      // not.
      isFollowing.current = element.scrollHeight - element.scrollTop - element.clientHeight < FOLLOWING_PX;
    };
    element.addEventListener('scroll', note);
    // The field below takes room from it as it grows.
    const sizes = new ResizeObserver(follow);
    sizes.observe(element);
    return () => {
      element.removeEventListener('scroll', note);
      sizes.disconnect();
    };
  }, [follow]);

  // Must stand before the effect that scrolls, since effects run in their order: a new question
  // first turns following on, and the same pass then scrolls down.
  useLayoutEffect(() => {
    if (isAnswering) isFollowing.current = true;
  }, [isAnswering]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer conversation has a new end
  useLayoutEffect(follow, [follow, isAnswering, length]);
  return scroller;
}

/*
 * Switches the panel beside a chat between the list, one task and the form for a new one. A single
 * `view` value decides what is shown, and the callbacks of the three pages do nothing but replace
 * it or ask lists to reload. The list stays mounted underneath and is merely covered, so going
 * back finds it as it was.
 */
import { useState } from 'react';
import { Pane } from '@/chat/layout/Pane';
import { bus } from '@/framework/app/bus';
import type { Channel } from '@/imClient/records';
import type { SummaryTaskReference } from '../../service/records';
import { BackPage } from '../BackPage';
import { SummaryDetailPage, SummaryListPage, SummaryWorkbenchCreateEntry } from '../lazyViews';
import './ChatSummaryPanel.css';

/** A new task needs a moment to show in lists. */
const LISTED_AFTER_MS = 800;

interface ChatSummaryPanelProps {
  channel: Channel;
  /**
   * 'new' opens the form, and any other value, or none, opens the list.
   */
  summaryPanelView?: string;
  onClose(): void;
}

/** Beside a chat: the summaries that were made from it, one of them, or a new one. */
export function ChatSummaryPanel(props: ChatSummaryPanelProps) {
  // The initial view is read at mounting only. A change of channel or of the requested view
  // changes the key, which mounts a new Panel and drops the old one's view.
  return <Panel key={`${props.channel.getChannelKey()}:${props.summaryPanelView}`} {...props} />;
}

/**
 * `task` is the summary that a new one is derived from, and is set only when refining.
 */
type View =
  | { kind: 'list' }
  | { kind: 'detail'; taskId: number }
  | { kind: 'create'; mode: 'normal' | 'agent'; task?: SummaryTaskReference };

const LIST: View = { kind: 'list' };

function Panel({ channel, summaryPanelView, onClose }: ChatSummaryPanelProps) {
  const [view, setView] = useState<View>(summaryPanelView === 'new' ? { kind: 'create', mode: 'normal' } : LIST);
  const goBack = () => setView(LIST);
  const openTask = (taskId: number) => setView({ kind: 'detail', taskId });

  // Used by both the list and a task's page: refining opens the form in agent mode with that task
  // as its source.
  const refine = (task: SummaryTaskReference) => setView({ kind: 'create', mode: 'agent', task });

  function returnFromCreation() {
    goBack();
    // The list is shown at once, but asked to reload only after the delay, as an immediate reload
    // could miss the new task.
    setTimeout(() => bus.emit('summary-list-refresh-requested'), LISTED_AFTER_MS);
  }

  return (
    <div className="vz-chat-summaries">
      <Pane covered={view.kind !== 'list'}>
        <SummaryListPage
          channelId={channel.channelID}
          onClose={onClose}
          onViewDetail={openTask}
          onContinueOptimize={refine}
          onCreateNew={(mode) => setView({ kind: 'create', mode: mode === 'agent' ? 'agent' : 'normal' })}
        />
      </Pane>
      {view.kind === 'detail' && (
        <Pane>
          <BackPage onBack={goBack}>
            <SummaryDetailPage taskId={view.taskId} onAfterMutate={goBack} onContinueRefine={refine} />
          </BackPage>
        </Pane>
      )}
      {view.kind === 'create' && (
        <Pane>
          <BackPage onBack={goBack}>
            <SummaryWorkbenchCreateEntry
              embedded
              source="chat_aside"
              channel={channel}
              derivedFromTask={view.task}
              legacyInitialMode={view.mode}
              onOpenTask={openTask}
              onSubmit={returnFromCreation}
            />
          </BackPage>
        </Pane>
      )}
    </div>
  );
}

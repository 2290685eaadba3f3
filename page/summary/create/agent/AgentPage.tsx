/*
 * Places the agent chat above its source selection; both work on the same AgentChatVM, so a change
 * of sources applies to the next message sent.
 */
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { CreationSetting } from '../announceTask';
import { SourceBlock } from '../SourceBlock';
import { AgentChat } from './AgentChat';
import { AgentChatVM } from './AgentChatVM';

/** A chat with the agent, and the chats that it reads. */
export function AgentPage({ setting }: { setting: () => CreationSetting }) {
  const vm = useViewModel(() => new AgentChatVM(setting));
  // This is the view model's own object, not a second selection.
  const sources = useViewModel(() => vm.sources);
  return (
    <>
      <AgentChat vm={vm} />
      <footer className="vz-summary-create__foot">
        <SourceBlock choice={sources} />
      </footer>
    </>
  );
}

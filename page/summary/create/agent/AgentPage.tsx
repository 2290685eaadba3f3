import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { CreationSetting } from '../announceTask';
import { SourceBlock } from '../SourceBlock';
import { SourceChoice } from '../SourceChoice';
import { AgentChat } from './AgentChat';
import { AgentChatVM } from './AgentChatVM';

/** A chat with the agent, and the chats that it reads. */
export function AgentPage({ setting }: { setting: () => CreationSetting }) {
  const sources = useViewModel(() => new SourceChoice(setting().channel));
  const vm = useViewModel(() => new AgentChatVM(setting, sources));
  return (
    <>
      <AgentChat vm={vm} />
      <footer className="vz-summary-create__foot">
        <SourceBlock choice={sources} />
      </footer>
    </>
  );
}

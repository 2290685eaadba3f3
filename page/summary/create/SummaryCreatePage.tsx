import { Rocket } from 'lucide-react';
import { classNames } from '@/framework/controls/classNames';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { PageHead } from '../pages/PageHead';
import { AgentPage } from './agent/AgentPage';
import type { CreationSetting } from './announceTask';
import { TopicForm } from './TopicForm';
import './SummaryCreatePage.css';

interface SummaryCreatePageProps extends CreationSetting {
  /** The page stands in a conversation's panel. */
  embedded?: boolean;
  initialMode?: 'normal' | 'agent';
}

/** Starts a summary where the workbench isn't available: from a form, or from a chat with the agent. */
export function SummaryCreatePage(props: SummaryCreatePageProps) {
  const { t } = useI18n();
  const setting = useLatest<CreationSetting>(props);
  const { embedded, initialMode, derivedFromTask } = props;
  return (
    <div className={classNames('vz-summary-create', embedded && 'vz-summary-create--embedded')}>
      <PageHead title={t('summary.create.title')}>
        <Rocket aria-hidden />
      </PageHead>
      {initialMode === 'agent' || derivedFromTask ? <AgentPage setting={setting} /> : <TopicForm setting={setting} />}
    </div>
  );
}

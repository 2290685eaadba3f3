import type { WorkflowStage } from './records';

/** The steps in which a person's report is written, in order. */
export const SUMMARY_WORKFLOW_STAGES = [
  { key: 'understand_question', labelKey: 'summary.detail.workflowUnderstandQuestion' },
  { key: 'find_relevant_chats', labelKey: 'summary.detail.workflowFindRelevantChats' },
  { key: 'filter_useful_content', labelKey: 'summary.detail.workflowFilterUsefulContent' },
  { key: 'analyze_chat_content', labelKey: 'summary.detail.workflowAnalyzeChatContent' },
  { key: 'generate_summary', labelKey: 'summary.detail.workflowGenerateSummary' },
] as const satisfies readonly { key: WorkflowStage; labelKey: string }[];

/** How often a report that is being written is read again. */
export const PERSONAL_RESULT_POLL_INTERVAL_MS = 1500;

/** How long the last step stays before the result shows, so that its end can be seen. */
export const WORKFLOW_COMPLETE_REVEAL_DELAY_MS = 650;

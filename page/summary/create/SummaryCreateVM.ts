import { KeptInput } from '@/conversation/drafts/KeptInput';
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { cutText } from '@/framework/format/cutText';
import { type DictationTarget, type TextRange, withTranscription } from '@/framework/format/dictatedText';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { failureText } from '../detail/model/failures';
import { createSummary } from '../service/calls/tasks';
import type { TopicTemplate } from '../service/records';
import { limitTemplateSummaryContent, SUMMARY_INPUT_MAX_LENGTH } from '../service/requestTexts';
import { createTopicTracker } from '../service/typedTopic';
import { promptOf } from '../templates/templateChoice';
import { announceTask, type CreationSetting, originProperties } from './announceTask';
import { type ChosenSources, createTaskBody } from './createBody';

interface AppliedTemplate {
  label: string;
  kind: 'preset' | 'custom';
}

interface TopicInput {
  topic: string;
  /** It outlives a topic that is cleared by hand. */
  template?: AppliedTemplate;
}

/** The form of a summary that one request starts. */
export class SummaryCreateVM extends ProviderListener implements TopicInput {
  topic = '';
  template?: AppliedTemplate;
  isSubmitting = false;
  /** Why the last try failed. */
  error?: string;

  readonly #setting: () => CreationSetting;
  readonly #sources: ChosenSources & { canUseDocuments: boolean };
  readonly #trackTyping = createTopicTracker();
  readonly #kept: KeptInput<TopicInput>;
  #isOpen = false;

  constructor(setting: () => CreationSetting, sources: ChosenSources & { canUseDocuments: boolean }) {
    super();
    this.#setting = setting;
    this.#sources = sources;
    this.#kept = new KeptInput('summary:topic', setting().channel);
    Object.assign(this, this.#kept.read());
  }

  override didMount(): void {
    this.#isOpen = true;
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#trackTyping.cancel();
  }

  get canSubmit(): boolean {
    return this.topic.trim() !== '' && !this.isSubmitting;
  }

  readonly type = (text: string): void => {
    this.#setTopic(text);
    this.#trackTyping(this.topic);
  };

  readonly addDictation = (text: string, target: DictationTarget, range: TextRange): void =>
    this.#setTopic(withTranscription(this.topic, text, target, range));

  /** Of a template's text, only what follows its label of the content is limited. */
  #setTopic(text: string): void {
    const { template } = this;
    const limit = template ? limitTemplateSummaryContent : cutText;
    this.#change({ topic: limit(text, SUMMARY_INPUT_MAX_LENGTH), template });
  }

  #change({ topic, template }: TopicInput): void {
    this.topic = topic;
    this.template = template;
    if (topic) this.#kept.keep({ topic, template });
    else this.#kept.forget();
    this.notifyListener();
  }

  readonly applyTemplate = (template: TopicTemplate): void => {
    const kind = template.is_custom ? 'custom' : 'preset';
    Zoz.shared.track('smart_summary_template_applied', { template_type: kind, source: 'create_page' });
    this.#change({ topic: promptOf(template), template: { label: template.label, kind } });
  };

  readonly dropTemplate = (): void => this.#change({ topic: '' });

  readonly submit = async (): Promise<void> => {
    if (!this.canSubmit) return;
    const { chats, documents, members, canUseDocuments } = this.#sources;
    const complain = beginDeed('summary.common.createFailed');
    if (documents.length > 0 && !canUseDocuments)
      return complain(t('summary.create.documentSourceUnavailable'), { tone: 'warning' });
    this.#trackTyping.cancel();
    this.isSubmitting = true;
    this.error = undefined;
    // A page that opens meanwhile must not offer it for a second summary.
    this.#kept.forget();
    this.notifyListener();
    const setting = this.#setting();
    const { channel } = setting;
    let taskId: number;
    try {
      const task = await createSummary(createTaskBody(this.topic, this.#sources, channel), {
        ...originProperties(setting),
        trigger_mode: 'normal',
        mode: 'normal',
        channel_count: chats.length,
        channel_ids: chats.map(({ chat_id }) => chat_id).join(','),
        participant_count: members.length,
        ...(this.template && { template_source: this.template.kind }),
      });
      taskId = task.task_id;
      if (!(taskId > 0)) throw new Error('create summary returned no task_id');
    } catch (failure) {
      this.error = failureText(failure, 'summary.common.createFailed');
      complain(this.error);
      if (!this.#kept.read()) this.#change(this);
      return;
    } finally {
      this.isSubmitting = false;
      this.notifyListener();
    }
    const channelId = channel?.channelID ?? '';
    announceTask({ taskId, channelId, text: 'summary.create.success' }, setting, this.#isOpen);
  };
}

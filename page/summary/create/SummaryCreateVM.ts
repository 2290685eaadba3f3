/*
 * Runs the form that creates a summary from a typed topic, a template and chosen sources. Changes
 * to the topic or the sources are written to a KeptRequest, from which a later form takes them up
 * again. Sending takes the request out of that store, and a failure puts it back, unless something
 * newer was stored meanwhile. If the form has closed by then, requestLeft tells an open form with
 * the same key to read the store. A success is announced through announceTask.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { cutText } from '@/framework/format/cutText';
import { type DictationTarget, type TextRange, withTranscription } from '@/framework/format/dictatedText';
import { ListenerList } from '@/framework/registry/listenerList';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { failureText } from '../detail/model/failures';
import { createSummary } from '../service/calls/tasks';
import { KeptRequest } from '../service/KeptRequest';
import type { TopicTemplate } from '../service/records';
import { limitTemplateSummaryContent, SUMMARY_INPUT_MAX_LENGTH } from '../service/requestTexts';
import { createTopicTracker } from '../service/typedTopic';
import { promptOf } from '../templates/templateChoice';
import { announceTask, type CreationSetting, originProperties } from './announceTask';
import { type ChosenSources, createTaskBody } from './createBody';
import { SourceChoice } from './SourceChoice';

interface AppliedTemplate {
  label: string;
  kind: 'preset' | 'custom';
}

interface TopicInput {
  topic: string;
  /** It outlives a topic that is cleared by hand. */
  template?: AppliedTemplate;
}

interface KeptTopic extends ChosenSources, Partial<TopicInput> {
  /** Earlier versions called it the topic. */
  text: string;
}

/** Tells the form that is open now that one which has closed since wasn't answered, and has left its request again. */
const requestLeft = new ListenerList<[key: string]>();

/** The form of a summary that one request starts. */
export class SummaryCreateVM extends ProviderListener implements TopicInput {
  topic = '';
  template?: AppliedTemplate;
  isSubmitting = false;
  /** Why the last try failed. */
  error?: string;
  readonly sources: SourceChoice;

  readonly #setting: () => CreationSetting;
  readonly #trackTyping = createTopicTracker();
  readonly #kept: KeptRequest<KeptTopic>;
  #isOpen = false;
  #stopTakingUp?: () => void;

  constructor(setting: () => CreationSetting) {
    super();
    this.#setting = setting;
    const { channel } = setting();
    // Runs only on a later choice, by which time #kept exists; restoring the sources doesn't call
    // it.
    this.sources = new SourceChoice(channel, () => {
      // What has been sent is no draft any more, unless the user goes on typing.
      if (!this.isSubmitting || this.#kept.isWritten) this.#keep();
    });
    this.#kept = new KeptRequest('summary:topic', channel);
    // Needs both the sources and #kept, so it comes last.
    this.#takeUp();
  }

  #takeUp(): void {
    // #keep writes the topic as text; a stored topic field, if there is one, wins over it. With
    // only text 'Plan' stored the topic is 'Plan', and with nothing stored it is ''. What remains
    // in chosen goes to the sources.
    const { text = '', topic = text, template, ...chosen } = this.#kept.read();
    this.topic = topic;
    this.template = template;
    this.sources.restore(chosen);
    this.notifyListener();
  }

  #keep(): void {
    const { topic, template } = this;
    const { chats, documents, members } = this.sources;
    // An empty topic spreads to nothing, so the template isn't stored with it, though it stays in
    // memory for further typing.
    this.#kept.keep({ text: topic, ...(topic && { template }), chats, documents, members });
  }

  override didMount(): void {
    this.#isOpen = true;
    this.#stopTakingUp = requestLeft.add((key) => {
      // Only an untouched topic is replaced, so a request that comes back never overwrites what is
      // being typed here.
      if (key === this.#kept.key && this.topic === '') this.#takeUp();
    });
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.#stopTakingUp?.();
    this.#trackTyping.cancel();
  }

  get canSubmit(): boolean {
    return this.topic.trim() !== '' && !this.isSubmitting;
  }

  readonly type = (text: string): void => {
    this.#setTopic(text);
    // Tracks the topic as it was stored, after the limit has been applied, not the raw text.
    this.#trackTyping(this.topic);
  };

  readonly addDictation = (text: string, target: DictationTarget, range: TextRange): void =>
    this.#setTopic(withTranscription(this.topic, text, target, range));

  /** Of a template's text, only what follows its label of the content is limited. */
  #setTopic(text: string): void {
    const { template } = this;
    const limit = template ? limitTemplateSummaryContent : cutText;
    // The template is passed along because #change would clear it otherwise.
    this.#change({ topic: limit(text, SUMMARY_INPUT_MAX_LENGTH), template });
  }

  /**
   * Sets both fields each time: a template left out is removed, which is how dropTemplate works.
   */
  #change({ topic, template }: TopicInput): void {
    this.topic = topic;
    this.template = template;
    this.#keep();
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
    const { chats, documents, members, canUseDocuments } = this.sources;
    const complain = beginDeed('summary.common.createFailed');
    // Checked before the request is forgotten, so the chosen documents are still kept when this
    // stops the submission.
    if (documents.length > 0 && !canUseDocuments)
      return complain(t('summary.create.documentSourceUnavailable'), { tone: 'warning' });
    this.#trackTyping.cancel();
    this.isSubmitting = true;
    this.error = undefined;
    // A page that opens meanwhile must not offer it for a second summary.
    this.#kept.forget();
    this.notifyListener();
    // Read once before waiting, so the announcement uses the same setting as the request even if
    // the page's props change meanwhile.
    const setting = this.#setting();
    const { channel } = setting;
    let taskId: number;
    try {
      const task = await createSummary(createTaskBody(this.topic, this.sources, channel), {
        ...originProperties(setting),
        trigger_mode: 'normal',
        mode: 'normal',
        channel_count: chats.length,
        channel_ids: chats.map(({ chat_id }) => chat_id).join(','),
        participant_count: members.length,
        ...(this.template && { template_source: this.template.kind }),
      });
      taskId = task.task_id;
      // Written as a negation so that a missing id fails like 0 does: undefined > 0 is false.
      // Thrown inside the try, it is handled like a failed call.
      if (!(taskId > 0)) throw new Error('create summary returned no task_id');
    } catch (failure) {
      this.error = failureText(failure, 'summary.common.createFailed');
      complain(this.error);
      // If the user has changed something since sending, the newer version is already stored and
      // this step is skipped.
      if (!this.#kept.isWritten) this.#keep();
      // Must follow the #keep above, because the form that hears it reads the store at once.
      if (!this.#isOpen) requestLeft.call(this.#kept.key);
      // The finally block still runs before this leaves, so the form can be submitted again; the
      // announcement below is skipped.
      return;
    } finally {
      this.isSubmitting = false;
      this.notifyListener();
    }
    const channelId = channel?.channelID ?? '';
    // Whether the form is open is read only now, since it may have closed during the request.
    announceTask({ taskId, channelId, text: 'summary.create.success' }, setting, this.#isOpen);
  };
}

import { Zoz } from '@/framework/analytics/zoz';
import { cutText } from '@/framework/format/cutText';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { i18n } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import * as calls from '../service/calls/templates';
import type { TopicTemplate } from '../service/records';
import { TEMPLATE_CONTENT_MAX_LENGTH } from '../service/requestTexts';
import {
  type LocalTemplate,
  resolveTemplate,
  TOPIC_TEMPLATES,
  trackPresetTemplateEditOpened,
} from '../service/templates';

const MAX_LENGTHS = { label: 100, description: TEMPLATE_CONTENT_MAX_LENGTH };

type TemplateDeed = 'created' | 'saved' | 'reset' | 'deleted';

export const TEMPLATE_FAILURES = {
  created: 'summary.templates.custom.createFailed',
  saved: 'summary.templates.custom.saveFailed',
  reset: 'summary.templates.custom.resetFailed',
  deleted: 'summary.templates.custom.deleteFailed',
} as const;

/** The page that shows the templates. */
export interface TemplatesHost {
  onDone(deed: TemplateDeed, template: TopicTemplate): void;
  /** For when it fails: answers what the open dialog is to say, or nothing when the page has told the user itself. */
  onBegun(deed: TemplateDeed): (failure: unknown) => string | undefined;
}

interface TemplateEditor extends calls.TemplateFields {
  /** A new template is made without one. */
  template?: TopicTemplate;
}

/** The presets and the user's own templates, and the dialogs that change them. */
export class TemplatesVM extends ProviderListener {
  limit = calls.DEFAULT_CUSTOM_TEMPLATE_LIMIT;
  /** The service has said which templates the user has made. */
  isKnown = false;
  hasFailed = false;
  editor?: TemplateEditor;
  /** The user is asked whether it is to go. */
  doomed?: TopicTemplate;
  isBusy = false;
  /** What the open dialog says. */
  error?: string;

  readonly #host: TemplatesHost;
  readonly #latest = new LatestAnswer();
  /** Until the service answers, and where it can't, the client's own presets. */
  #templates: readonly (LocalTemplate | TopicTemplate)[] = TOPIC_TEMPLATES;
  #isLoading = false;
  #stopLocale?: () => void;

  constructor(host: TemplatesHost) {
    super();
    this.#host = host;
  }

  override didMount(): void {
    this.load();
    // The service words its presets in the language of the request.
    this.#stopLocale = i18n.subscribe(this.load);
  }

  override didUnMount(): void {
    this.#stopLocale?.();
    this.#latest.drop();
  }

  get presets(): TopicTemplate[] {
    return this.#templates.map(resolveTemplate).filter(({ is_custom }) => !is_custom);
  }

  get ownTemplates(): TopicTemplate[] {
    return this.#templates.map(resolveTemplate).filter(({ is_custom }) => is_custom);
  }

  get canCreate(): boolean {
    return this.ownTemplates.length < this.limit;
  }

  override renew(): void {
    this.load();
  }

  readonly load = (): void => {
    this.#isLoading = true;
    void this.#latest.run(
      calls.getTopicTemplatesConfig,
      ({ templates, custom_template_limit }) => {
        this.#isLoading = this.hasFailed = false;
        this.isKnown = true;
        this.limit = custom_template_limit;
        if (templates.length > 0) this.#templates = templates;
        this.notifyListener();
      },
      () => {
        this.#isLoading = false;
        this.hasFailed = true;
        this.notifyListener();
      },
    );
  };

  // The editor

  readonly create = (): void => {
    if (!this.canCreate) return;
    const count = this.ownTemplates.length;
    Zoz.shared.track('smart_summary_custom_template_create_opened', { template_count_before: count });
    this.#openEditor({ label: '', description: '' });
  };

  readonly edit = (template: TopicTemplate): void => {
    trackPresetTemplateEditOpened(template);
    const { label, description } = template;
    this.#openEditor({ template, label, description });
  };

  #openEditor(editor: TemplateEditor): void {
    this.editor = editor;
    this.error = undefined;
    this.notifyListener();
  }

  readonly type = (field: keyof calls.TemplateFields, text: string): void => {
    if (!this.editor) return;
    this.editor = { ...this.editor, [field]: cutText(text, MAX_LENGTHS[field]) };
    this.notifyListener();
  };

  /** Closing loses what was typed. */
  get hasTypedText(): boolean {
    const { template, label, description } = this.editor ?? {};
    return label !== (template?.label ?? '') || description !== (template?.description ?? '');
  }

  get canSave(): boolean {
    return !this.isBusy && Boolean(this.editor?.label.trim() && this.editor.description.trim());
  }

  readonly closeEditor = (): void => {
    if (this.isBusy) return;
    this.editor = this.error = undefined;
    this.notifyListener();
  };

  readonly save = (): void => {
    if (!this.editor || !this.canSave) return;
    const { template } = this.editor;
    const fields = { label: this.editor.label.trim(), description: this.editor.description.trim() };
    if (template) {
      const update = template.is_custom ? calls.updateCustomTopicTemplate : calls.updateMyTopicTemplate;
      void this.#run('saved', async () => this.#replace(await update(template.id, fields)));
      return;
    }
    void this.#run('created', async () => {
      const count = { template_count_after: this.ownTemplates.length + 1 };
      const created = await calls.createCustomTopicTemplate(fields, count);
      this.#templates = [...this.#templates, created];
      return created;
    });
  };

  /** Gives a preset its own words back. */
  readonly reset = (): void => {
    const template = this.editor?.template;
    if (!template || template.is_custom) return;
    void this.#run('reset', async () => this.#replace(await calls.resetMyTopicTemplate(template.id)));
  };

  // Deleting

  readonly askToDelete = (template: TopicTemplate): void => {
    if (!template.is_custom) return;
    this.doomed = template;
    this.error = undefined;
    this.notifyListener();
  };

  readonly keep = (): void => {
    if (this.isBusy) return;
    this.doomed = this.error = undefined;
    this.notifyListener();
  };

  readonly delete = (): void => {
    const { doomed } = this;
    if (!doomed) return;
    void this.#run('deleted', async () => {
      const count = { template_count_after: this.ownTemplates.length - 1 };
      await calls.deleteCustomTopicTemplate(doomed.id, count);
      this.#templates = this.#templates.filter(({ id }) => id !== doomed.id);
      return doomed;
    });
  };

  #replace(template: TopicTemplate): TopicTemplate {
    this.#templates = this.#templates.map((known) => (known.id === template.id ? template : known));
    return template;
  }

  /** One at a time. The dialogs close when it has succeeded, and otherwise keep what was typed. */
  async #run(deed: TemplateDeed, request: () => Promise<TopicTemplate>): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    this.error = undefined;
    this.notifyListener();
    const complain = this.#host.onBegun(deed);
    try {
      const template = await request();
      // The list that is on its way doesn't know of it.
      if (this.#isLoading || this.hasFailed) this.load();
      this.editor = this.doomed = undefined;
      this.#host.onDone(deed, template);
    } catch (failure) {
      this.error = complain(failure);
    } finally {
      this.isBusy = false;
      this.notifyListener();
    }
  }
}

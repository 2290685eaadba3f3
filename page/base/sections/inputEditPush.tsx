import { InputEdit } from '@/framework/controls/InputEdit';
import { toast } from '@/framework/controls/toast';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import './sections.css';

interface EditorPage {
  defaultValue: string;
  placeholder: string;
  /** Stores the text. After a failure the page stays, with what was typed. */
  onFinish(text: string): Promise<unknown>;
  maxCount?: number;
  allowEmpty?: boolean;
  allowWrap?: boolean;
}

export function toastFailure(error: unknown): void {
  toast.error(extractErrorMsg(error) || t('base.api.error.unknown'));
}

/** Pushes a page that edits one value onto a panel. */
export function inputEditPush(route: RouteContext, { onFinish, allowEmpty, ...field }: EditorPage): void {
  let text = field.defaultValue;
  const page = {
    title: field.placeholder,
    showFinishButton: true,
    onFinishContext: () => route.disable(true),
    async onFinish() {
      route.loading(true);
      const stored = await onFinish(text).then(() => true, toastFailure);
      route.loading(false);
      // The user may have gone back meanwhile, and then the page on top is another.
      if (stored && route.topConfig() === page) route.pop();
    },
  };
  const onChange = (changed: string, exceeded: boolean) => {
    text = changed;
    route.disable(exceeded || (changed === '' && !allowEmpty));
  };
  route.push(
    <InputEdit autoFocus className="vz-editor-page" aria-label={field.placeholder} onChange={onChange} {...field} />,
    page,
  );
}

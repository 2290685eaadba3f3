import { succeeds } from '@/framework/controls/deed';
import { InputEdit } from '@/framework/controls/InputEdit';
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

/** Pushes a page that edits one value onto a panel. */
export function inputEditPush(route: RouteContext, { onFinish, allowEmpty, ...field }: EditorPage): void {
  let text = field.defaultValue;
  const page = {
    title: field.placeholder,
    showFinishButton: true,
    onFinishContext: () => route.disable(true),
    async onFinish() {
      route.loading(true);
      const stored = await succeeds(onFinish(text), 'base.module.channelSettings.saveFailedRetry');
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

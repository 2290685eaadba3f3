import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isGone } from '../../detail/model/failures';
import { getPersonalResult } from '../../service/calls/results';
import { getSummaryDetail } from '../../service/calls/tasks';

interface Preview {
  title: string;
  /** Markdown; empty while nothing is written. */
  content: string;
}

/** What an earlier summary says now: the team's text, else the user's own report. */
export class ReferencePreview extends ProviderListener {
  preview?: Preview;
  /** It is gone, or the user may not see it any more. */
  error?: 'previewNotFound' | 'previewLoadFailed';

  readonly #taskId: number;
  readonly #latest = new LatestAnswer();

  constructor(taskId: number) {
    super();
    this.#taskId = taskId;
  }

  override didMount(): void {
    this.renew();
  }

  override renew(): void {
    void this.#latest.run(
      () => loadPreview(this.#taskId),
      (preview) => {
        this.preview = preview;
        this.error = undefined;
        this.notifyListener();
      },
      (failure) => {
        if (this.preview) return;
        this.error = isGone(failure) ? 'previewNotFound' : 'previewLoadFailed';
        this.notifyListener();
      },
    );
  }

  override didUnMount(): void {
    this.#latest.drop();
  }
}

async function loadPreview(taskId: number): Promise<Preview> {
  const { title, result } = await getSummaryDetail(taskId);
  if (result?.content?.trim()) return { title, content: result.content };
  const personal = await getPersonalResult(taskId).catch(() => undefined);
  return { title, content: personal?.content ?? '' };
}

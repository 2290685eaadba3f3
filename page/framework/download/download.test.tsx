import type { DownloadStatusEvent } from '@shared/desktopRecords';
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { noteToldFailures } from '../testing/toldFailures';
import { downloadFile, saveFileAs } from './download';
import type { DownloadHost } from './downloadHost';
import { clampFileType, classifyDownloadFileType } from './fileType';
import { getPresignedPreviewUrl } from './presignedUrl';

const REMOTE = 'https://files.example/a b';
const RESOLVED = 'https://files.example/a%20b';

/**
 * Holds one "address as name" entry for each clicked link. The address is read from href, so it is
 * the resolved form: "a b" shows up as "a%20b".
 */
let links: string[];

beforeEach(() => {
  links = [];
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // A plain function is needed here, because an arrow function would not receive the clicked
  // anchor as this.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    links.push(`${this.href} as ${this.download}`);
  });
});

/**
 * Builds a host with neither picker nor ipc unless a case passes them, which decides the path a
 * download takes.
 */
function createHost(overrides: Partial<DownloadHost> = {}) {
  // Numbers the presigned addresses per host, so a case can tell a newly requested address from a
  // reused one.
  let signed = 0;
  return {
    api: { get: vi.fn().mockImplementation(async () => ({ url: `https://files.example/signed-${++signed}` })) },
    toast: { success: vi.fn() },
    told: noteToldFailures(),
    trackDownloaded: vi.fn(),
    ipc: overrides.ipc,
    pickSaveFile: overrides.pickSaveFile,
  };
}

// The last dot decides, and the result is in lower case: "a.tar.gz" gives "gz". In ".pdf" the dot
// is at index 0, so the name has no extension. An unlisted extension becomes "other".
it.each([
  ['a.PDF', 'pdf'],
  ['a.tar.gz', 'gz'],
  ['a.markdown', 'other'],
  ['readme', ''],
  ['.pdf', ''],
])('%s counts as the type "%s"', (name, type) => {
  expect(classifyDownloadFileType(name)).toBe(type);
  // Clamping a type that is already clamped must leave it alone, apart from trimming the spaces.
  expect(clampFileType(` ${type} `)).toBe(type);
});

describe('in a browser', () => {
  it.each(['', 'javascript:alert(1)', 'file:///etc/passwd', 'data:text/html,x', 'http://'])(
    'ignores "%s"',
    async (url) => {
      const host = createHost({ pickSaveFile: vi.fn() });
      await downloadFile(url, 'a.pdf', host);
      await saveFileAs(url, 'a.pdf', host);
      expect(links).toEqual([]);
      // The address is checked before the picker opens, so the user is not asked for a place in
      // vain.
      expect(host.pickSaveFile).not.toHaveBeenCalled();
    },
  );

  it('has only named files of other origins presigned', async () => {
    const host = createHost();
    await downloadFile('/own', 'a.pdf', host);
    await downloadFile(REMOTE, '', host);
    await downloadFile(REMOTE, 'a b.pdf', host);
    // "/own" is on the page's origin, where the link's name counts. The second file has no name to
    // sign. Only the third has both another origin and a name.
    expect(links).toEqual([
      `${location.origin}/own as a.pdf`,
      `${RESOLVED} as `,
      'https://files.example/signed-1 as a b.pdf',
    ]);
    expect(host.api.get).toHaveBeenCalledExactlyOnceWith('file/download/url', {
      param: { path: RESOLVED, filename: 'a b.pdf' },
    });
  });

  // The three rounds get a rejection, a reply without an address and a reply with a script
  // address. Each must return the address exactly as given, with its space unencoded.
  it('keeps the given address when the service fails or answers with none that is safe', async () => {
    const get = vi
      .fn()
      .mockRejectedValueOnce({})
      .mockResolvedValueOnce({})
      .mockResolvedValueOnce({ url: 'javascript:1' });
    for (let round = 0; round < 3; round++) expect(await getPresignedPreviewUrl(REMOTE, 'a', { get })).toBe(REMOTE);
    // A preview is signed for display in the browser, not as an attachment.
    expect(get.mock.lastCall?.[1].param.disposition).toBe('inline');
  });
});

describe('saving to a chosen place', () => {
  /** Starts to save a file of four bytes and lets the first two arrive. */
  async function saveHalf() {
    // The stream calls start while it is being constructed, so body is set before its first use
    // despite the late assignment.
    let body!: ReadableStreamDefaultController<Uint8Array>;
    const stream = new ReadableStream({
      start: (controller) => {
        body = controller;
      },
    });
    // A declared length of 4 bytes makes the first 2 come out as 50 %.
    vi.stubGlobal('fetch', async () => ({ ok: true, body: stream, headers: new Headers({ 'Content-Length': '4' }) }));
    const file = { write: vi.fn(), close: vi.fn(), abort: vi.fn() };
    const host = createHost({ pickSaveFile: async () => ({ createWritable: async () => file }) });
    const saving = saveFileAs(REMOTE, 'report.pdf', host);
    body.enqueue(new Uint8Array([1, 2]));
    // Waits until the first chunk has gone through, so each case starts from a half-written file.
    await screen.findByText('50% complete');
    // The rest of the save runs inside act, so that the dialog's updates are applied before the
    // assertions.
    return { body, file, host, finished: () => act(() => saving) };
  }

  it('streams into the file and shows 100 % once it is closed', async () => {
    const { body, file, host, finished } = await saveHalf();
    // The clock is faked only now, because saveHalf waits for the text on the real one. From here
    // the dialog stays open until the case moves time on.
    vi.useFakeTimers();
    body.enqueue(new Uint8Array([3, 4]));
    body.close();
    await finished();
    // Joins the chunks, so the bytes and their order count and not how they were split.
    expect(file.write.mock.calls.flatMap(([chunk]) => [...chunk])).toEqual([1, 2, 3, 4]);
    expect(file.close).toHaveBeenCalledOnce();
    expect(host.trackDownloaded).toHaveBeenCalledExactlyOnceWith('pdf');
    expect(screen.getByRole('dialog')).toHaveTextContent('100% complete');
    // The finished dialog stays for a moment so that 100 % can be seen, and must be gone after 600
    // ms.
    act(() => vi.advanceTimersByTime(600));
    expect(screen.queryByRole('dialog')).toBeNull();
  });

  it('discards the half file silently when the user cancels', async () => {
    const { file, host, finished } = await saveHalf();
    fireEvent.click(screen.getByRole('button', { name: 'Cancel save' }));
    // The dialog goes at the click, before the save itself has settled.
    expect(screen.queryByRole('dialog')).toBeNull();
    await finished();
    expect(file.abort).toHaveBeenCalled();
    for (const silent of [file.close, host.trackDownloaded]) expect(silent).not.toHaveBeenCalled();
    // A cancelled save neither reports a failure nor falls back to an ordinary download.
    expect([host.told, links]).toEqual([[], []]);
  });

  it('says that the storage has refused the file, and asks it no second time', async () => {
    vi.stubGlobal('fetch', async () => new Response('<Error/>', { status: 403 }));
    // This picker returns no file handle. Opening the file would therefore throw and lead to the
    // fallback, so the plain failure message shows that the status is checked first.
    const host = createHost({ pickSaveFile: vi.fn() });
    await act(() => saveFileAs(REMOTE, 'report.pdf', host));
    expect([host.told, links]).toEqual([['Download failed: report.pdf'], []]);
  });

  it('downloads under a fresh address when the connection breaks', async () => {
    const { body, file, host, finished } = await saveHalf();
    body.error(new TypeError('network'));
    await finished();
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
    expect(file.abort).toHaveBeenCalled();
    expect(host.told).toEqual([expect.stringContaining('instead: report.pdf')]);
    // The broken save used signed-1. The fallback asks again, as a presigned address may have
    // expired, and gets signed-2.
    expect(links).toEqual(['https://files.example/signed-2 as report.pdf']);
  });

  // An AbortError means that the user closed the picker, so nothing is downloaded. Another error
  // means that the picker failed, and the ordinary download takes over.
  it.each([
    ['AbortError', 0],
    ['SecurityError', 1],
  ])('after an %s of the picker, %i downloads start', async (name, count) => {
    await saveFileAs(REMOTE, 'a.pdf', createHost({ pickSaveFile: () => Promise.reject(new DOMException('', name)) }));
    expect(links).toHaveLength(count);
  });
});

describe('in the desktop host', () => {
  function createShell() {
    const listeners = new Set<(event: object, status: DownloadStatusEvent) => void>();
    const ipc = {
      invoke: vi.fn(),
      on: vi.fn().mockImplementation((_channel, listener) => listeners.add(listener)),
      removeListener: vi.fn().mockImplementation((_channel, listener) => listeners.delete(listener)),
    };
    // Sends a status to the current listeners. The id defaults to the fourth argument of the
    // latest invoke, which is the request id, so a report belongs to the newest download unless a
    // case overrides it.
    function report(state: DownloadStatusEvent['state'], changes: Partial<DownloadStatusEvent> = {}) {
      for (const listener of listeners)
        listener({}, { id: ipc.invoke.mock.lastCall?.[3], filename: '', state, ...changes });
    }
    // Must come before the download starts, or its silence timer would run on the real clock.
    vi.useFakeTimers();
    return { ipc, listeners, report, host: createHost({ ipc }) };
  }

  it('reports the end of its own download, even when that comes before the answer', async () => {
    const { ipc, listeners, report, host } = createShell();
    // Both reports arrive while invoke is still pending, so they are heard only if the listener
    // was added before the request. The one with a foreign id must be ignored.
    ipc.invoke.mockImplementation(async () => {
      report('failed', { id: 'another' });
      // A name of 49 characters is one over the limit of 48, so the toast shows 45 of them and an
      // ellipsis.
      report('completed', { filename: 'x'.repeat(49) });
    });
    await saveFileAs(REMOTE, 'a.pdf', host);
    expect(ipc.invoke).toHaveBeenCalledWith(
      'download-url',
      'https://files.example/signed-1',
      'a.pdf',
      expect.any(String),
      true,
    );
    expect(host.toast.success).toHaveBeenCalledWith(`Download completed: ${'x'.repeat(45)}…`, { duration: 2.5 });
    // No failure, listener, timer or browser link may be left once the download has ended.
    expect([host.told.length, listeners.size, vi.getTimerCount(), links.length]).toEqual([0, 0, 0, 0]);
  });

  it('follows a long download for as long as it reports progress, and gives up a silent one', async () => {
    const { listeners, report, host } = createShell();
    await downloadFile(REMOTE, 'big.zip', host);
    // Eleven minutes exceed the limit of 600,000 ms, but each report restarts the timer, so the
    // failure at the end is still heard.
    for (let minute = 0; minute < 11; minute++) {
      vi.advanceTimersByTime(60_000);
      report('progress');
    }
    report('failed');
    expect(host.told).toEqual(['Download failed: big.zip']);

    await downloadFile(REMOTE, 'silent.zip', host);
    // With no report at all, the listener is removed exactly when the limit is reached.
    vi.advanceTimersByTime(600_000);
    expect(listeners.size).toBe(0);
  });

  it('falls back to the link when the shell refuses', async () => {
    const { ipc, listeners, host } = createShell();
    ipc.invoke.mockRejectedValue(new Error('refused'));
    await saveFileAs('/own', 'a.pdf', host);
    // The shell is asked twice: first with a choice of place, then, as there is no picker, for an
    // ordinary download. Only after the second refusal is the link clicked.
    expect(ipc.invoke.mock.calls.map((call) => call[4])).toEqual([true, false]);
    expect([listeners.size, links.length]).toEqual([0, 1]);
  });
});

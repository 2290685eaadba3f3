/*
 * Drives the video compression over its channel, the way a page does. Unusable requests come
 * first, then jobs for the installed ffmpeg, then jobs for a shell script that takes ffmpeg's
 * place in PATH and so makes sizes, durations and hangs exact. Every test gets its own folders for
 * videos and home, and a check after it finds the home's temp folder empty. What happens at the
 * end of a process is tried in a child process, since it can't be tried in the test's own.
 */
import { execFile, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { VideoCompressProgress, VideoCompressResult } from '@shared/desktopRecords';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { outcomeOf, useChildScript } from '../testing/childScript';
import { createPageWindows } from '../testing/pageWindows';
import { scratchFolder } from '../testing/scratchDisk';
import { setUpVideoCompression } from './setUpVideoCompression';

const run = promisify(execFile);
const MIB = 1024 * 1024;

let videos: string;
let home: string;
let shell: ReturnType<typeof createPageWindows>;

beforeEach(() => {
  videos = scratchFolder();
  home = scratchFolder();
  mkdirSync(join(home, 'temp'));
  shell = createPageWindows({ home });
  // The exit step is dropped here. The child process of the quitting test registers it for real.
  setUpVideoCompression({ ...shell, userData: home, atExit: () => {} });
  // However a job ends, it leaves no trace.
  return () => expect(readdirSync(join(home, 'temp'))).toEqual([]);
});

// A PATH left stubbed would hide the real encoder from the tests that follow.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * Opens a new window for each call, so the progress it collects belongs to this job alone, even
 * when jobs run side by side. A refused sender rejects here and gives no result.
 */
async function compress(request: unknown, pageAddress?: string) {
  const { contents } = shell.openWindow(pageAddress);
  const result = (await contents.invoke('zuno:video:compress', request)) as VideoCompressResult;
  return { result, progress: contents.sent.map(({ payload }) => payload as VideoCompressProgress) };
}

async function expectNoEncoder(): Promise<void> {
  // A slim Linux has no "ps", and macOS has no "/proc".
  const listing = 'ps -axww -o command= || cat /proc/[0-9]*/cmdline; true';
  // The encoder's command line names its output, which lies under the home, so the home's path
  // gives it away. The final "true" hides the failure of "cat" on a process that has just gone,
  // and the larger buffer keeps a long listing from failing the call. It is polled because a
  // killed process needs a moment to disappear.
  const commandLines = async () => (await run('sh', ['-c', listing], { maxBuffer: 64 * MIB })).stdout;
  await expect.poll(commandLines, { timeout: 10_000 }).not.toContain(home);
}

it('refuses an untrusted page and requests without a usable video', async () => {
  const inputPath = join(videos, 'small.MOV');
  // One byte below the minimum of 262,144. The upper-case extension has to pass, or the reason
  // would be another one.
  writeFileSync(inputPath, Buffer.alloc(256 * 1024 - 1));
  await expect(compress({ inputPath }, 'https://foreign.example/')).rejects.toThrow('untrusted sender');
  // An empty path and empty bytes both count as nothing. The missing file comes with 1 MiB of
  // usable bytes, which shows that a path wins over bytes and that there is no falling back to
  // them.
  for (const [request, reason] of [
    [null, 'no-input'],
    [{ inputPath: '', inputData: new Uint8Array() }, 'no-input'],
    [{ inputData: 'text' }, 'no-input'],
    [{ inputPath: join(videos, 'notes.txt') }, 'unsupported-extension'],
    [{ inputPath: join(videos, 'gone.mp4'), inputData: new Uint8Array(MIB) }, 'input-missing'],
    [{ inputPath }, 'too-small'],
    [{ inputData: new Uint8Array(100 * 1024) }, 'too-small'],
  ]) {
    expect(await compress(request)).toEqual({ result: { ok: false, reason }, progress: [] });
  }
});

describe('with the real encoder', { timeout: 60_000 }, () => {
  /** A few grainy frames, stored wastefully enough to be worth compressing. */
  async function makeVideo(name: string, { size = '352x288', frames = 10, codec = 'mpeg4' } = {}): Promise<string> {
    const path = join(videos, name);
    // The noise changes from frame to frame, so a frame can't be predicted from the one before it.
    const sources = `-f lavfi -i color=gray:${size},format=yuv444p,scale=${size},noise=alls=16:allf=t -f lavfi -i sine`;
    // The source runs at 25 frames a second, so 10 frames last 0.4 seconds. With "-g 1" each frame
    // is stored whole, and the low quantizer keeps the noise.
    const coding = `-t ${frames / 25} -c:v ${codec} -q:v 1 -qmin 1 -qmax 2 -b:v 50M -g 1 -threads 1`;
    const extras = { webm: ' -deadline realtime', '3gp': ' -c:a aac' }[name.split('.')[1] ?? ''] ?? '';
    // The options are split at spaces, so none of them may contain one. The path is passed apart
    // from them and may.
    await run('ffmpeg', ['-nostdin', ...`${sources} ${coding}${extras}`.split(' '), path]);
    return path;
  }

  // Gives a line such as "h264,352,288,yuv420p aac", the video stream before the audio. For a
  // failed job it gives the reason, which then shows up in the failed comparison.
  async function describeStreams(result: VideoCompressResult): Promise<string> {
    if (!result.ok) return result.reason;
    const path = join(videos, `compressed-${crypto.randomUUID()}`);
    writeFileSync(path, result.data);
    const entries = ['-show_entries', 'stream=codec_name,width,height,pix_fmt', '-of', 'csv=p=0'];
    return (await run('ffprobe', [...entries, path])).stdout.trim().replace(/\s+/g, ' ');
  }

  it('compresses every allowed kind, side by side', async () => {
    // These six and the six that take mpeg4 make up the twelve allowed extensions.
    const codecs = { webm: 'libvpx', wmv: 'wmv2', flv: 'flv', ts: 'mpeg2video', mpg: 'mpeg1video', mpeg: 'mpeg2video' };
    const kinds = [
      ...['mp4', 'm4v', 'MOV', 'mkv', 'avi', '3gp'].map((kind) => [kind, 'mpeg4']),
      ...Object.entries(codecs),
    ];
    await Promise.all(
      kinds.map(async ([kind, codec]) => {
        const inputPath = await makeVideo(`clip.${kind}`, { codec });
        // Only the last extension of the name is replaced: "my.clip.webm" becomes "my.clip.mp4".
        const { result, progress } = await compress({ jobId: kind, name: `my.clip.${kind}`, inputPath });
        expect(await describeStreams(result), kind).toBe('h264,352,288,yuv420p aac');
        expect(result).toMatchObject({ name: 'my.clip.mp4', origSize: readFileSync(inputPath).length });
        expect(progress[0]).toMatchObject({ jobId: kind, stage: 'crf' });
        expect(progress.at(-1)).toEqual({ jobId: kind, percent: 100, stage: 'done' });
      }),
    );
  });

  // The picture format yuv420p needs even sides, so 853 becomes 852 and 641 becomes 640. Full HD
  // comes down to 1280 by 720, upright or lying.
  it.each([
    ['853x480', '852,480'],
    ['480x853', '480,852'],
    ['641x641', '640,640'],
    ['1920x1080', '1280,720'],
    ['1080x1920', '720,1280'],
  ])('brings the bytes of a %s video to %s', async (size, scaled) => {
    // The codec is lossless, so two noisy frames are enough to pass the minimum size.
    const path = await makeVideo('clip.mkv', { size, frames: 2, codec: 'ffv1' });
    const { result, progress } = await compress({ inputData: readFileSync(path) });
    expect(await describeStreams(result)).toBe(`h264,${scaled},yuv420p aac`);
    expect(result).toMatchObject({ name: 'video.mp4' });
    // The request has neither a job id nor a name, so both are the defaults.
    expect(progress[0]?.jobId).toMatch(/^vc-\d+$/);
  });

  it.each([
    'ffconcat version 1.0\nfile private.ts\n',
    '#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nprivate.ts\n#EXT-X-ENDLIST\n',
  ])('refuses a playlist dressed up as a video', async (playlist) => {
    // The file that the playlists name exists and can be played, so the refusal can't come from a
    // missing file.
    await makeVideo('private.ts', { codec: 'mpeg2video' });
    const inputPath = join(videos, 'x.mp4');
    // The padding of 300,000 bytes consists of comment lines. It lifts the file over the minimum
    // size, so that the encoder gets to see it.
    writeFileSync(inputPath, playlist + '#\n'.repeat(150_000));
    expect((await compress({ inputPath })).result).toEqual({ ok: false, reason: 'ffmpeg-failed' });
  });

  const script = useChildScript(new URL('./testing/quittingProcess.ts', import.meta.url));

  it('leaves no encoder when the process ends in the middle, and no folder unless it was killed', async () => {
    // Flat pictures make a small file that takes minutes to encode.
    const [second, hours] = [join(videos, 'second.mkv'), join(videos, 'hours.mkv')];
    await run('ffmpeg', [...'-nostdin -f lavfi -i color=gray:1280x720 -t 2 -preset ultrafast'.split(' '), second]);
    // The clip plays 2,001 times, which makes 4,002 seconds. The streams are copied, so this is
    // quick.
    await run('ffmpeg', ['-nostdin', '-stream_loop', '2000', '-i', second, '-c', 'copy', hours]);
    const lines = ['end in the middle'];
    expect(await outcomeOf(spawn(process.execPath, [script(), hours, home]))).toEqual({ lines, killed: false });
    await expectNoEncoder();
    expect(readdirSync(join(home, 'temp'))).toEqual([]);

    // No exit step runs after SIGKILL, so the encoder has to end without help from its parent. The
    // job folders stay behind.
    const killed = spawn(process.execPath, [script(), hours, home, 'SIGKILL']);
    expect(await outcomeOf(killed)).toEqual({ lines, killed: true });
    await expectNoEncoder();
    // Clears what the killed process left, or the check after the test would fail.
    rmSync(join(home, 'temp'), { recursive: true });
    mkdirSync(join(home, 'temp'));
  });
});

describe('with a scripted encoder', () => {
  // The script notes the arguments of each call in "ffmpeg.calls" beside itself. Its folder goes
  // to the front of PATH, and the rest stays because the script needs "head" and "sleep".
  function installEncoder(body: string): void {
    writeFileSync(join(videos, 'ffmpeg'), `#!/bin/sh\necho "$*" >>"$0.calls"\n${body}`, { mode: 0o755 });
    vi.stubEnv('PATH', `${videos}:${process.env.PATH}`);
  }

  // 7,969,177 bytes are accepted after the first pass, and one byte more starts a second pass with
  // a bit rate. Without a duration there is none to work out, so the first result stands.
  // 7,549,748 bytes are just over 96% of 7.5 MiB, which is too little gained. An empty output is a
  // failure, although the script exits with 0.
  it.each([
    ['00:02:00.00', [7_969_177], 20, { ok: true, size: 7_969_177, duration: 120 }, undefined],
    ['00:02:00.00', [7_969_178, 1000], 20, { ok: true, size: 1000 }, '-b:v 419k -maxrate 503k -bufsize 838k'],
    ['00:10:00.00', [9e6, 8e6], 20, { reason: 'still-too-big', size: 8e6 }, '-b:v 200k -maxrate 240k -bufsize 400k'],
    ['N/A', [9e6], 20, { reason: 'still-too-big', duration: 0 }, undefined],
    ['00:02:00.00', [7_549_748], 7.5, { reason: 'not-worth', origSize: 7.5 * MIB }, undefined],
    ['00:02:00.00', [0], 20, { reason: 'ffmpeg-failed' }, undefined],
  ])('duration %s, outputs of %j bytes from %d MiB: %j', async (duration, sizes, inputMib, outcome, rates) => {
    // The loop leaves the last argument, the output path, in "output". A call with neither option
    // is the question for the duration: it is answered on stderr with exit code 1, as ffmpeg does
    // when it is given no output.
    installEncoder(`for output; do :; done
      case $* in
        *-crf*) size=${sizes[0]} ;;
        *-b:v*) size=${sizes[1]} ;;
        *) echo 'Duration: ${duration}, start: 0' >&2; exit 1 ;;
      esac
      echo 'frame=1 time=01:00:00.00' >&2
      head -c "$size" /dev/zero >"$output"`);
    const { result, progress } = await compress({ inputData: new Uint8Array(inputMib * MIB) });
    // Leaves out the data, which would put megabytes into a failure message.
    expect({ ...result, data: undefined }).toMatchObject(outcome);
    expect(/-b:v.*-bufsize \w+/.exec(readFileSync(join(videos, 'ffmpeg.calls'), 'utf8'))?.[0]).toBe(rates);
    // The script reports an hour of a two-minute video, so the percentage has to stop at 99 until
    // the job is done. Without a duration no percentage can be given.
    const passes = duration === 'N/A' ? [] : ['99 crf', '99 bitrate'].slice(0, sizes.length);
    expect(progress.map(({ percent, stage }) => `${percent} ${stage}`)).toEqual([...passes, '100 done']);
  });

  it('kills an encoder that hangs', async () => {
    // The script ignores SIGTERM, so only SIGKILL can end it.
    installEncoder('trap "" TERM; while :; do sleep 0.05; done');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const job = compress({ inputData: new Uint8Array(MIB) });
    // The log shows that the encoder has started. If the clock moved on earlier, a timeout set
    // afterwards would never run out.
    await vi.waitUntil(() => existsSync(join(videos, 'ffmpeg.calls')), { timeout: 15_000 });
    vi.advanceTimersByTime(600_000);
    expect(await job).toEqual({ result: { ok: false, reason: 'ffmpeg timeout' }, progress: [] });
    await expectNoEncoder();
  });

  it('says so when there is none', async () => {
    // The only folder left in PATH holds no ffmpeg.
    vi.stubEnv('PATH', videos);
    const { result } = await compress({ inputData: new Uint8Array(MIB) });
    expect(result).toEqual({ ok: false, reason: 'ffmpeg is not installed' });
  });
});

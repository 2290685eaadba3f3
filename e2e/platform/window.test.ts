import type { Area } from '@platform/linux/XDisplay';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, vi } from 'vitest';
import { findChromium } from '../../scripts/lib/install.js';
import { test } from './theatre';

const SCREEN = { left: 0, top: 0, width: 1440, height: 900 };
const LEFT = { left: 0, top: 200, width: 800, height: 700 };
const RIGHT = { left: 800, top: 100, width: 640, height: 800 };

const painted = (page: Page) =>
  page.evaluate(async () => {
    for (let frames = 0; frames < 5; frames++) await new Promise(requestAnimationFrame);
  });

test('size, minimum size, zoom, full screen and minimising', async ({ theatre }) => {
  await theatre.start();
  await theatre.inFront('Puppet page');
  const size = async () => /Geometry: (.*)/.exec(await theatre.xdotool('getactivewindow', 'getwindowgeometry'))?.[1];
  const state = () =>
    theatre.run(({ window }) => ({
      focused: window.isFocused(),
      minimized: window.isMinimized(),
      full: window.isFullScreen(),
    }));
  await expect.poll(size).toBe('1000x700');
  await theatre.xdotool('getactivewindow', 'windowsize', 300, 200);
  await expect.poll(size).toBe('640x480');

  await theatre.run(({ window }) => window.setFullScreen(true));
  await expect.poll(size).toBe('1440x900');
  await expect.poll(state).toEqual({ focused: true, minimized: false, full: true });
  await theatre.run(({ window, note }) => {
    window.on('leftFullScreen', () => note('leftFullScreen'));
    window.setFullScreen(false);
  });
  await theatre.noted('leftFullScreen');

  await theatre.xdotool('getactivewindow', 'windowminimize');
  await expect.poll(state).toEqual({ focused: false, minimized: true, full: false });
  await theatre.run(({ window }) => {
    window.restore();
    window.focus();
  });
  await expect.poll(state).toEqual({ focused: true, minimized: false, full: false });

  const page = await theatre.page();
  for (const factor of [1.25, 1]) {
    await theatre.run(({ window }, value) => window.contents.setZoomFactor(value), factor);
    await expect.poll(() => page.evaluate(() => devicePixelRatio)).toBe(factor);
  }
});

test.for([1, 2])(
  'at a system scale of %i a window opens wholly on its monitor, and made small it fits onto each',
  async (scale, { theatre }) => {
    const [large, small] = [
      { left: 0, top: 0, width: 800, height: 900 },
      { left: 800, top: 0, width: 640, height: 500 },
    ];
    theatre.env.ZUNO_BROWSER = theatre.addProgram(
      'browser',
      `exec '${findChromium()}' --force-device-scale-factor=${scale} "$@"`,
    );
    await theatre.setMonitors(large, small);
    await theatre.xdotool('mousemove', 300, 500);
    await theatre.start();
    await theatre.inFront('Puppet page');
    /** With its title bar. The thin frame at its sides may stick out. */
    const fitsOnto = async (monitor: Area) => {
      const { left, top, width, height } = await theatre.areaInFront();
      const [right, bottom] = [monitor.left + monitor.width, monitor.top + monitor.height];
      return left >= monitor.left && left + width <= right + 2 && top >= monitor.top + 20 && top + height <= bottom;
    };

    await expect.poll(() => fitsOnto(large)).toBe(true);
    await theatre.xdotool('getactivewindow', 'windowsize', 100, 100, 'windowmove', small.left, small.top);
    await expect.poll(() => fitsOnto(small)).toBe(true);
  },
);

test('a window opens on the monitor with the mouse, and its question on its own', async ({ theatre }) => {
  await theatre.setMonitors(LEFT, RIGHT);
  const isOnRight = async () => (await theatre.areaInFront()).left >= RIGHT.left;
  await theatre.xdotool('mousemove', 1000, 500);
  await theatre.start();
  await theatre.inFront('Puppet page');
  await expect.poll(isOnRight).toBe(true);

  await theatre.xdotool('mousemove', 300, 500);
  const asked = theatre.run(({ platform, window }) =>
    platform.dialogs.ask(window, {
      title: 'Leave?',
      message: '',
      buttons: ['Stay'],
      defaultButton: 0,
      cancelButton: 0,
    }),
  );
  await theatre.inFront('Leave?');
  await expect.poll(isOnRight).toBe(true);
  await theatre.dismiss('Leave?', 'Escape');
  await asked;
});

test('whoever asks for a window is led to its workspace, but a new one leads nobody away', async ({ theatre }) => {
  onTestFinished(async () => void (await theatre.xdotool('set_desktop', 0)));
  const goTo = (workspace: number) => theatre.xdotool('set_desktop', workspace);
  const workspace = async () => Number(await theatre.xdotool('get_desktop'));
  await theatre.start();
  await theatre.inFront('Puppet page');

  // The user moves on while the new window waits for its page.
  const origin = await theatre.serve(async ({ url }, response) => {
    if (url === '/') await goTo(1);
    response.writeHead(200, { 'content-type': 'text/html' }).end('New');
  });
  await theatre.run(({ platform }, address) => {
    const opened = platform.windows.create({ width: 300, height: 200 });
    opened.once('firstPaint', () => {
      opened.show();
      opened.setTitle('Shown');
    });
    void opened.contents.load(address);
  }, origin);
  await expect.poll(() => theatre.xdotool('search', '--name', '^Shown').catch(() => '')).not.toBe('');
  expect(await workspace()).toBe(1);

  await theatre.run(({ window }) => window.show());
  await theatre.inFront('Puppet page');
  expect(await workspace()).toBe(0);
});

test('a page that waits for its user’s answer doesn’t hang', async ({ theatre }) => {
  await theatre.start();
  const page = await theatre.page();
  const question = page.waitForEvent('dialog');
  await page.evaluate(() => {
    setTimeout(() => {
      document.title = confirm('Leave?') ? 'left' : 'stayed';
    });
  });
  const dialog = await question;
  await theatre.run(({ window }) => window.contents.endHang());
  await dialog.accept();
  await expect.poll(() => page.title()).toBe('left');
});

test('every menu item can be reached, and a global shortcut works without the focus', async ({ theatre }) => {
  await theatre.start();
  const page = await theatre.page();
  await page.getByLabel('Text').fill('draft');
  await theatre.run(({ platform: { desktop }, note }) => {
    desktop.registerShortcut('CommandOrControl+shift+a', () => note('global'));
    desktop.setApplicationMenu([
      {
        label: 'App',
        submenu: [{ label: 'About' }, { label: 'Quit', accelerator: 'Command+Q', action: () => note('quit') }],
      },
      { label: 'Edit', submenu: (['selectAll', 'copy', 'paste'] as const).map((role) => ({ label: role, role })) },
      { label: 'Help', submenu: [{ label: 'Reload', accelerator: 'CmdOrCtrl+R', action: () => note('reload') }] },
    ]);
  });
  await theatre.inFront('Puppet page');

  await theatre.xdotool('key', 'ctrl+t', 'ctrl+n', 'ctrl+r');
  // Alt and the mouse move the window. The menu stays closed, or F10 would close it.
  await page.keyboard.down('Alt');
  await theatre.xdotool('getactivewindow', 'windowmove', 0, 0);
  await expect.poll(() => page.evaluate(() => screenX)).toBeLessThan(100);
  await page.keyboard.up('Alt');
  await theatre.xdotool('key', 'F10', 'Return', 'Down', 'Return');
  await theatre.noted('reload');
  await theatre.noted('quit');
  await theatre.xdotool('key', 'alt', 's', 'alt', 'Down', 'Right', 'Return');
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('drafts');
  await theatre.xdotool('key', 'alt', 'Down', 'Right', 'Down', 'Return');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('drafts');
  await theatre.xdotool('key', 'End', 'alt', 'Down', 'Right', 'Up', 'Return');
  await expect.poll(() => page.getByLabel('Text').inputValue()).toBe('draftsdrafts');
  expect(page.context().pages()).toHaveLength(1);

  await theatre.xdotool('getactivewindow', 'windowminimize', '--sync');
  await theatre.xdotool('key', 'ctrl+shift+a');
  await theatre.noted('global');
});

test('a question box gives button and check box, and its cancel button when it is closed', async ({ theatre }) => {
  await theatre.start();
  const page = await theatre.page();
  for (const [keys, answer] of [
    [['shift+Tab', 'space', 'Tab', 'Tab', 'Return'], { button: 1, checked: true }],
    [['alt+F4'], { button: 0, checked: false }],
  ] as const) {
    await theatre.inFront('Puppet page');
    const asked = theatre.run(({ platform, window }) =>
      platform.dialogs.ask(window, {
        title: 'Open link',
        message: '<b>Open</b> example.test?',
        buttons: ['Cancel', 'Open'],
        defaultButton: 0,
        cancelButton: 0,
        checkbox: { label: 'Trust this host' },
      }),
    );
    await theatre.inFront('Open link');
    const box = await vi.waitUntil(
      () =>
        page
          .context()
          .pages()
          .find((candidate) => candidate.url().includes('tools')),
      10_000,
    );
    await expect.poll(() => box.evaluate(() => innerHeight - document.body.offsetHeight)).toBe(0);
    await painted(box);
    await theatre.xdotool('key', ...keys);
    expect(await asked).toEqual(answer);
  }
});

test.for(['with', 'without'])('the folder dialog gives a path or none, %s zenity', async (zenity, { theatre }) => {
  if (zenity === 'with') theatre.addProgram('zenity', 'mkdir "$HOME/asked" && exit 1; echo "$HOME"');
  else theatre.hideZenity();
  await theatre.start();
  for (const [key, folder] of [
    ['Escape', undefined],
    ['Return', theatre.home],
  ] as const) {
    const chosen = theatre.run(({ platform, window }) => platform.dialogs.chooseFolder(window));
    if (zenity === 'without') await theatre.dismiss('Choose a folder', key);
    expect(await chosen).toBe(folder);
  }
});

test.for([1, 2])('a capture gives and copies a marked part of monitor %i, or none', async (monitor, { theatre }) => {
  if (monitor === 2) await theatre.setMonitors(LEFT, RIGHT);
  const { left, top } = monitor === 2 ? RIGHT : SCREEN;
  const [x, y] = [left + 300, top + 400];
  await theatre.xdotool('mousemove', x, y);
  await theatre.start();
  const page = await theatre.page();
  await theatre.inFront('Puppet page');
  await page.addStyleTag({ content: 'html { background: rgb(200, 30, 90) }' });
  await painted(page);
  const capture = () =>
    theatre.run(
      ({ platform }) =>
        new Promise<Uint8Array | undefined>((resolve) => {
          const tool = platform.desktop.createCaptureTool();
          tool.on('ok', resolve);
          tool.on('cancel', () => resolve(undefined));
          tool.start();
        }),
    );

  const marked = capture();
  await theatre.inFront('Screenshot');
  // A window that is still growing to full screen may miss the mouse.
  await expect
    .poll(async () => {
      await theatre.xdotool('mousemove', x, y, 'mousedown', 1, 'mousemove', x + 100, y + 50, 'mouseup', 1);
      return page.context().pages()[1]?.locator('div').boundingBox();
    })
    .toEqual({ x: 300, y: 400, width: 100, height: 50 });
  await theatre.xdotool('key', 'Return');
  const bytes = [...((await marked) ?? [])];
  await theatre.inFront('Puppet page');
  const pictures = await page.evaluate(async (bytes) => {
    const [copied] = await navigator.clipboard.read();
    const look = async (png: Blob) => {
      const bitmap = await createImageBitmap(png);
      const canvas = new OffscreenCanvas(1, 1).getContext('2d');
      canvas?.drawImage(bitmap, 0, 0);
      return [bitmap.width, bitmap.height, ...(canvas?.getImageData(0, 0, 1, 1).data ?? [])];
    };
    return Promise.all(
      [new Blob([new Uint8Array(bytes)]), await copied?.getType('image/png')].map((png) => png && look(png)),
    );
  }, bytes);
  expect(pictures).toEqual(Array(2).fill([100, 50, 200, 30, 90, 255]));

  const dismissed = capture();
  await theatre.dismiss('Screenshot', 'Escape');
  expect(await dismissed).toBeUndefined();
});

test("a right click offers the commands for text, and the wheel doesn't zoom", async ({ theatre }) => {
  await theatre.start();
  const page = await theatre.page();
  await theatre.inFront('Puppet page');
  const field = page.getByLabel('Text');
  async function choose(...keys: string[]): Promise<void> {
    await field.click({ button: 'right', position: { x: 10, y: 10 } });
    for (const key of [...keys, 'Enter']) await page.keyboard.press(key);
  }

  await field.fill('draft');
  await field.selectText();
  await choose('ArrowDown');
  await expect.poll(() => field.inputValue()).toBe('');
  // With nothing selected, the first command is to paste.
  await choose('ArrowDown');
  await expect.poll(() => field.inputValue()).toBe('draft');

  await page.evaluate(() =>
    addEventListener('wheel', (event) => setTimeout(() => door.send('note', `kept ${event.defaultPrevented}`))),
  );
  await theatre.xdotool('mousemove', 700, 500, 'keydown', 'ctrl');
  await theatre.xdotool('mousemove', 701, 500);
  await painted(page);
  await theatre.xdotool('click', 4, 'keyup', 'ctrl');
  await theatre.noted('kept true');
  expect(await page.evaluate(() => devicePixelRatio)).toBe(1);
});

import { createMemoryPlatform } from '@platform/memory';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { PageChannels } from '../pageChannels';
import { TrustedShell } from '../trustedShell';

/** As much of a shell as a single job needs: the guarded channels, and windows that show the shell's page. */
export function createPageWindows(options?: Parameters<typeof createMemoryPlatform>[0]) {
  const platform = createMemoryPlatform(options);
  const trust = new TrustedShell(platform.windows, { documentUrl: SHELL_DOCUMENT_URL, devOrigin: undefined });
  return {
    platform,
    channels: new PageChannels(platform.messages, trust),
    openWindow(address = SHELL_DOCUMENT_URL) {
      const window = platform.windows.create({ width: 1200, height: 800 });
      trust.trackTrustedShellDocument(window);
      window.contents.navigate(address);
      return window;
    },
  };
}

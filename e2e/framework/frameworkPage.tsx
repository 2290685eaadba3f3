// The page of the framework's journeys: the examples of all controls, on the real application core and data layer.
// What no screen calls yet is handed to the journeys as `window.framework`.
import '@/framework/theme/base.css';
import { startExamples } from '@/app/startExamples';
import { ZERuv } from '@/framework/app/ZERuv';
import { createOverlay } from '@/framework/controls/overlays';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZModal } from '@/framework/controls/VZModal';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { saveFileAs } from '@/framework/download/download';
import { htmlSanitizer } from '@/framework/format/htmlSanitizer';
import { fetchCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { notificationUtil } from '@/framework/notification/notificationUtil';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { Channel } from '@/imClient/records';

function showAvatars(people: string[]): void {
  const avatars = people.map((uid, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: one person may be shown twice
    <VZAvatar key={index} channel={new Channel(uid, 1)} />
  ));
  createOverlay().show(
    <VZModal visible title="People">
      {avatars}
    </VZModal>,
  );
}

const framework = {
  ZERuv,
  Channel,
  currentImRuntime,
  fetchCurrentImChannelInfo,
  htmlSanitizer,
  notificationUtil,
  saveFileAs,
  showAvatars,
  vzConfirm,
};

declare global {
  interface Window {
    framework: typeof framework;
  }
}

window.framework = framework;
ZERuv.apiClient.config.apiURL = `${new URLSearchParams(location.search).get('service') ?? location.origin}/v1/`;
ZERuv.apiClient.config.tokenCallback = () => ZERuv.loginInfo.token;
ZERuv.shared.registerModule(new DataSourceModule());
ZERuv.shared.startup();
void startExamples();

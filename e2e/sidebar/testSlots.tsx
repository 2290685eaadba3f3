// Fills the places that the sidebar leaves to other features: the search of everything, and the creation of groups.
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { vzConfirm } from '@/framework/controls/vzConfirm';

export const testSlots: AppModule = {
  id: () => 'TestSlots',
  init() {
    ZERuv.endpoints.registerGlobalSearch('test', ({ onClick }) => (
      <>
        <button type="button" onClick={() => onClick({ channel_id: 'bo', channel_type: 1 }, 'contacts')}>
          A friend
        </button>
        <button
          type="button"
          onClick={() => onClick({ channel: { channel_id: 'everyone', channel_type: 2 }, message_seq: 2 }, 'message')}
        >
          A message
        </button>
      </>
    ));
    ZERuv.endpoints.registerOrganizationalLayer('test', ({ defaultCategoryId, onSuccess }) =>
      vzConfirm({ title: `New group in ${defaultCategoryId ?? 'no category'}`, onOk: onSuccess }),
    );
  },
};

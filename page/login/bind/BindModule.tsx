/*
 * Claims the binding path when the app starts: it saves the bind link's query, takes it off the
 * address, and registers a page that reads the saved copy.
 */
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { isShellDocument } from '@/framework/desktop/shellDocument';
import { lateView } from '@/framework/late/lateView';
import { removeFromAddress } from '../addressQuery';
import { BIND_PATH, getBindInitialSearch, markBindEntry } from './bindEntry';

const BindPage = lateView(() => import('./BindPage').then((m) => m.default));

export class BindModule implements AppModule {
  id(): string {
    return 'BindModule';
  }

  init(): void {
    const query = new URLSearchParams(location.search);
    const route = isShellDocument() ? query.get('__zuno_route') : ZERuv.route.addressPath();
    if (route === BIND_PATH) {
      // The copy has to come first, since the removal below empties the address that it is read
      // from.
      markBindEntry(location.search);
      // The token must stay neither in the address bar nor in the history.
      removeFromAddress(query.keys());
    }
    ZERuv.route.register(BIND_PATH, () => <BindPage initialSearch={getBindInitialSearch()} />);
  }
}

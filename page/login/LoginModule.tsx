import type { AppModule } from '@/framework/app/appModule';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { SESSION_ENDED_KEY } from '@/framework/session/ownership';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { Login } from './Login';
import { ensureLoginI18n } from './texts/loginT';

export class LoginModule implements AppModule {
  id(): string {
    return 'LoginModule';
  }

  init(): void {
    ensureLoginI18n();
    subscribeBus('vz:session-ended', () => safeSessionStorage.setItem(SESSION_ENDED_KEY, '1'));
    ZERuv.route.register('/login', () => <Login />);
  }
}

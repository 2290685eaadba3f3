import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { Login } from './Login';
import { ensureLoginI18n } from './texts/loginT';

export class LoginModule implements AppModule {
  id(): string {
    return 'LoginModule';
  }

  init(): void {
    ensureLoginI18n();
    ZERuv.route.register('/login', () => <Login />);
  }
}

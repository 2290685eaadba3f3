import { ZERuv } from '@/framework/app/ZERuv';
import { type LoginTextKey, loginT } from './texts/loginT';

/** A text that names the application. */
export function withAppName(key: LoginTextKey): string {
  return loginT(key, { values: { appName: ZERuv.config.appName || '穗澜' } });
}

// Stands in for the feature that shows profiles. The journeys build it into a page of their own.
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';

export const testProfile: AppModule = {
  id: () => 'TestProfile',
  init() {
    const asked: string[] = [];
    ZERuv.endpoints.registerUserInfoRouter(({ uid }) => {
      asked.push(uid);
      return false;
    });
    ZERuv.endpoints.registerUserInfoPanel(() => `Asked for ${asked.join(', ')}`);
  },
};

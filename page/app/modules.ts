import { BaseModule } from '@/base/BaseModule';
import { AppBotModule } from '@/bots/appbot/AppBotModule';
import { ContactsModule } from '@/contacts/ContactsModule';
import type { AppModule } from '@/framework/app/appModule';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { BindModule } from '@/login/bind/BindModule';
import { LoginModule } from '@/login/LoginModule';

/** Keeps the place of a feature that this client doesn't have yet. */
const reserved = (id: string): AppModule => ({ id: () => id, init() {} });

/**
 * The features, in the order in which they register. The sign-in page loads all of these files, so a module only
 * registers, and fetches its screens by `import()`.
 */
export const modules: AppModule[] = [
  new BaseModule(),
  new DataSourceModule(),
  new LoginModule(),
  new BindModule(),
  new ContactsModule(),
  reserved('SummaryModule'),
  reserved('McpMarketModule'),
  reserved('SkillMarketModule'),
  new AppBotModule(),
  reserved('MailModule'),
];

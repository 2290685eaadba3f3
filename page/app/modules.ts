import { BaseModule } from '@/base/BaseModule';
import { AppBotModule } from '@/bots/appbot/AppBotModule';
import { ContactsModule } from '@/contacts/ContactsModule';
import type { AppModule } from '@/framework/app/appModule';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { BindModule } from '@/login/bind/BindModule';
import { LoginModule } from '@/login/LoginModule';
import { MailModule } from '@/mail/MailModule';
import { McpMarketModule } from '@/market/McpMarketModule';
import { SkillMarketModule } from '@/market/SkillMarketModule';
import { SummaryModule } from '@/summary/SummaryModule';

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
  new SummaryModule(),
  new McpMarketModule(),
  new SkillMarketModule(),
  new AppBotModule(),
  new MailModule(),
];

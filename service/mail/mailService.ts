import type { OutsideService } from '../outsideService';
import type { Service } from '../service';
import { exchangeApproved } from './authorizations';
import { mailboxRoutes } from './mailboxRoutes';
import { mailControlRoutes } from './mailControl';
import { messageRoutes } from './messageRoutes';
import { settleDeliveries } from './postOffice';
import { addSampleMail } from './samples';

const ROOT = '/v1/mail-gateway/webapi/v0/';
/** Where a page in a browser looks for the gateway. */
const PAGE_ROOT = '/mail-api/webapi/v0/';

const ROUND_MS = 200;

export const mailService: OutsideService = {
  routes(api) {
    api.alias(PAGE_ROOT, ROOT);
    const gateway = api.under(ROOT);
    messageRoutes(gateway);
    mailboxRoutes(gateway);
  },
  controlRoutes: mailControlRoutes,
  addSamples: addSampleMail,

  start(service) {
    const rounds = setInterval(() => makeRound(service), ROUND_MS);
    return () => clearInterval(rounds);
  },
};

/** What is under way is in the tables with its time, so that a restart in between loses nothing. */
function makeRound(service: Service): void {
  try {
    const changes = [settleDeliveries(service), exchangeApproved(service)];
    if (changes.includes(true)) service.store.saveSoon();
  } catch (error) {
    service.log(`The mail could not go on: ${error}`);
  }
}

/*
 * Registers two control routes on the site. One puts copies of a letter into the mailbox that has
 * the given address and answers with their ids. The other starts an authorization for a bot, or
 * looks one up and denies or expires it by changing the found request in place.
 */
import { invalid, notFound } from '../domain/Refusal';
import type { Api } from '../http/api';
import { MAX_MAIL_BYTES, storeFiles } from './attachments';
import { authorizationLink, findAuthorization, startAuthorization } from './authorizations';
import { findMailbox } from './mailboxes';
import { receive } from './postOffice';
import { attachmentsIn, bodiesIn } from './requests';

const MAX_MAILS_AT_ONCE = 100_000;

export function mailControlRoutes(api: Api): void {
  api.site.post(
    '__control/mail',
    ({ service, body }) => {
      const [to, from, count] = [body.text('to'), body.text('from'), body.count('count', 1)];
      const mailbox = findMailbox(service, to);
      if (!mailbox) throw notFound('mailbox');
      // An unknown mailbox or too high a count is refused before storeFiles runs, so neither
      // leaves files behind. A count of exactly 100,000 still passes.
      if (count > MAX_MAILS_AT_ONCE) throw invalid('count');
      const subject = body.optionalText('subject') ?? '';
      const letter = { from, to: [to], ...bodiesIn(body), attachments: storeFiles(service, attachmentsIn(body)) };
      // Numbers start at 1: a count of 3 with the subject "Test {n}" gives "Test 1", "Test 2" and
      // "Test 3". The copies share the attachments, which were stored once above.
      const ids = Array.from({ length: count }, (_, index) => {
        const numbered = subject.replaceAll('{n}', String(index + 1));
        return receive(service, mailbox, { ...letter, subject: numbered }, body.optionalFlag('junk') === 1).id;
      });
      return { ids };
    },
    { maxBodyBytes: MAX_MAIL_BYTES },
  );

  api.site.post('__control/mail-auth', ({ service, body, origin }) => {
    const [action, botId, spaceId] = [body.text('action'), body.text('bot'), body.optionalText('space_id')];
    if (action === 'start') {
      const exchangeMs = body.optionalCount('exchangeMs');
      const request = startAuthorization(service, { botId, spaceId: spaceId ?? '', exchangeMs });
      return { code: request.code, link: authorizationLink(origin, request, body.optionalText('mailbox')) };
    }
    const request = findAuthorization(service, botId, body.optionalText('code'));
    if (action === 'deny') request.status = 'denied';
    else if (action === 'expire') request.endsAt = Date.now();
    else throw invalid('action');
    return undefined;
  });
}

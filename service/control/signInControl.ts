import { lastCodeFor } from '../domain/oneTimeCodes';
import { playPhone } from '../domain/qrLogins';
import { notFound } from '../domain/Refusal';
import type { Api } from '../http/api';
import { switchSso } from '../sso/provider';

/** Stands in for what a sign-in needs from outside: a phone, an inbox, an identity provider. */
export function signInControlRoutes(api: Api): void {
  api.site.post('__control/qr', ({ service, body }) =>
    playPhone(service, body.text('action'), body.optionalText('uid') ?? '', body.optionalText('qrcode')),
  );

  api.site.get('__control/code', ({ service, query }) => {
    const code = lastCodeFor(service, query.text('to'));
    if (!code) throw notFound('entry');
    return { code };
  });

  api.site.post('__control/sso', ({ service, body }) => switchSso(service, body.optionalFlag('on') !== 0));
}

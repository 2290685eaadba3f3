/*
 * Serves the routes with which users manage their own stored secrets. Small readers below check
 * the body fields and find the caller's secret, and the domain functions do the storing. Answers
 * that show a secret pass through secretRecord, so that function decides what a client gets to
 * see.
 */
import { invalid } from '../domain/Refusal';
import {
  changeSecret,
  createSecret,
  deleteSecret,
  getOwnSecret,
  type SecretFields,
  secretRecord,
  secretsOf,
} from '../domain/storedSecrets';
import type { Api, Call } from '../http/api';
import type { Fields } from '../http/Fields';

const MAX_NAME_LENGTH = 100;
const MAX_VALUE_LENGTH = 10_000;

export function storedSecretRoutes(api: Api): void {
  api.get('manager/secrets', ({ service, uid }) => ({ items: secretsOf(service, uid).map(secretRecord) }));

  api.post('manager/secrets', ({ service, uid, body }) =>
    secretRecord(createSecret(service, uid, { name: nameIn(body), kind: kindIn(body), value: valueIn(body) })),
  );

  api.put('manager/secrets/:id', (call) => {
    const { service, body } = call;
    // Undefined stands for "leave as it is". A field that is present must pass the same checks as
    // on creation.
    const changes = {
      name: body.has('display_name') ? nameIn(body) : undefined,
      kind: body.has('kind') ? kindIn(body) : undefined,
      value: body.has('key') ? valueIn(body) : undefined,
    };
    return secretRecord(changeSecret(service, secretIn(call), changes));
  });

  api.delete('manager/secrets/:id', (call) => deleteSecret(call.service, secretIn(call)));
}

/**
 * Passing the uid limits the lookup to the caller's own secrets. As a const it may stand below its
 * users, because the handlers run only after the module has loaded.
 */
const secretIn = ({ service, uid, param }: Call) => getOwnSecret(service, uid, param('id'));

const nameIn = (body: Fields) => body.text('display_name', MAX_NAME_LENGTH).trim();

/**
 * Unlike the name, the value is not trimmed, because a space may belong to it.
 */
const valueIn = (body: Fields) => body.text('key', MAX_VALUE_LENGTH);

function kindIn(body: Fields): SecretFields['kind'] {
  const kind = body.text('kind');
  // The comparison also narrows the text to the two kinds that the return type allows.
  if (kind !== 'llm' && kind !== 'external') throw invalid('kind');
  return kind;
}

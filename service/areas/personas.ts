/*
 * Lets users give their own bots a grant, adjust its settings and set its scope channel by
 * channel. Routes that name an existing grant fetch it through `getOwnGrant` with the caller's uid
 * before they use it, so the id of a foreign grant gets no further. The records sent back are
 * built by the domain's record functions.
 */
import {
  changeGrant,
  createGrant,
  deleteGrant,
  deleteScope,
  type GrantSettings,
  getOwnGrant,
  grantRecord,
  grantsOf,
  scopeRecord,
  scopesOf,
  setScope,
} from '../domain/personas';
import { invalid } from '../domain/Refusal';
import type { Api, Call } from '../http/api';
import type { Fields } from '../http/Fields';
import { channelIn } from '../http/requestParts';

const MAX_PROMPT_LENGTH = 4000;

export function personaRoutes(api: Api): void {
  api.get('obo/grants', ({ service, uid }) => grantsOf(service, uid).map((grant) => grantRecord(service, grant)));

  api.post('obo/grants', ({ service, uid, body }) =>
    grantRecord(service, createGrant(service, uid, body.text('grantee_bot_uid'), settingsIn(body))),
  );

  api.put('obo/grants/:id', (call) => grantRecord(call.service, changeGrant(grantIn(call), settingsIn(call.body))));

  api.delete('obo/grants/:id', (call) => deleteGrant(call.service, grantIn(call)));

  api.get('obo/grants/:id/scopes', (call) => scopesOf(call.service, grantIn(call)).map(scopeRecord));

  api.post('obo/scopes', ({ service, uid, body }) => {
    const grant = getOwnGrant(service, uid, body.text('grant_id'));
    // Without `enabled` the scope is switched on, also when it was off before.
    return scopeRecord(setScope(service, grant, channelIn(body), switchIn(body, 'enabled') ?? true));
  });

  api.delete('obo/scopes/:id', ({ service, uid, param }) => deleteScope(service, uid, param('id')));
}

const grantIn = ({ service, uid, param }: Call) => getOwnGrant(service, uid, param('id'));

/**
 * Keeps "not sent" apart from "off": a missing field gives undefined, and a field that is there
 * gives true or false.
 */
const switchIn = (body: Fields, name: string) => (body.has(name) ? body.optionalFlag(name) === 1 : undefined);

/**
 * All four keys are always there, undefined where the request said nothing. Whoever merges the
 * result must pass over those, because a plain spread would wipe settings already stored.
 */
function settingsIn(body: Fields): Partial<GrantSettings> {
  const mode = body.optionalText('mode');
  if (mode !== undefined && mode !== 'auto' && mode !== 'draft') throw invalid('mode');
  return {
    mode,
    prompt: body.optionalText('persona_prompt', MAX_PROMPT_LENGTH),
    active: switchIn(body, 'active'),
    global: switchIn(body, 'global_enabled'),
  };
}

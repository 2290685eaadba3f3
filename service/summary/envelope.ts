import { type Language, Refusal } from '../domain/Refusal';
import { getSpace, requireSpaceRole } from '../domain/spaces';
import { type Api, type Call, languageOf } from '../http/api';
import type { HttpContext } from '../http/context';

/** The numbers by which clients tell refusals apart. Each begins with its HTTP status. */
export const RefusalCode = {
  invalid: 40_000,
  /** No source, or one that is gone. */
  noSource: 40_001,
  nothingToSave: 40_004,
  forbidden: 40_300,
  notFound: 40_400,
  /** The wrong moment, or a version that is no longer the newest. */
  conflict: 40_900,
  alreadySaved: 40_903,
} as const;

export function refusal(code: number, chinese: string, english: string): Refusal {
  return new Refusal(Math.floor(code / 100), String(code), chinese, english);
}

/** The chat's own refusals, such as that of a room, have a text for a code; then the status alone gives the number. */
export function refusalBody(refused: Refusal, language: Language) {
  const { error, msg } = refused.toBody(language);
  return { code: Number(refused.code) || refused.status * 100, message: msg, data: error.details };
}

function refusalAnswer(http: HttpContext, refused: Refusal): Response {
  return Response.json(refusalBody(refused, languageOf(http)), { status: refused.status });
}

/** Returns the answer's data, or a whole `Response`, such as a stream. */
type Handler = (call: Call) => unknown;
type AddRoute = (path: string, handler: Handler) => void;
type Routes = Record<'get' | 'post' | 'put' | 'delete', AddRoute>;

/** Routes of the summary service. The caller must be in the space that they name. */
export interface SummaryApi extends Routes {
  /** For what has rights of its own, whatever space is named. */
  anySpace: Routes;
}

export function createSummaryApi(api: Api): SummaryApi {
  const set = api.under('/summary/api/v1/', refusalAnswer);

  function routes(check: (call: Call) => void): Routes {
    const add =
      (method: keyof Routes): AddRoute =>
      (path, handler) =>
        set[method](path, async (call) => {
          check(call);
          const data = await handler(call);
          return data instanceof Response ? data : { code: 0, message: 'ok', data: data ?? null };
        });
    return { get: add('get'), post: add('post'), put: add('put'), delete: add('delete') };
  }

  const inSpace = ({ service, uid, spaceId }: Call) => void requireSpaceRole(getSpace(service, spaceId), uid);
  return { ...routes(inSpace), anySpace: routes(() => {}) };
}

/*
 * Answers health, configuration and emojis without a sign-in, and prohibited words to signed-in
 * users.
 */
import { appConfig } from '../domain/appConfig';
import { customEmojis, prohibitedWords } from '../domain/vocabulary';
import type { Api } from '../http/api';

export function commonRoutes(api: Api): void {
  api.open.get('health', () => ({ status: 'up' }));
  api.open.get('common/appconfig', ({ service }) => appConfig(service));
  api.open.get('common/emojis', () => customEmojis);

  // The comparison is strict, so a client that sends the newest version it holds gets no word
  // again.
  api.get('message/prohibit_words/sync', ({ service, query }) =>
    [...prohibitedWords(service).values()].filter((word) => word.version > query.count('version', 0)),
  );
}

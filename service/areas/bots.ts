/*
 * Answers three lists of bots, each turned into records for the caller: `my_bots` works with or
 * without a space, the others need one, and `owned_bots` narrows `space_bots` to the caller's own
 * creations.
 */
import { botRecord, botsInSpace, botsOf } from '../domain/bots';
import type { Api } from '../http/api';

export function botRoutes(api: Api): void {
  api.get('robot/my_bots', ({ service, uid, query }) =>
    botsOf(service, uid, query.optionalText('space_id')).map((bot) => botRecord(service, bot, uid)),
  );

  api.get('robot/space_bots', ({ service, uid, query }) =>
    botsInSpace(service, uid, query.text('space_id')).map((bot) => botRecord(service, bot, uid)),
  );

  api.get('robot/owned_bots', ({ service, uid, query }) =>
    botsInSpace(service, uid, query.text('space_id'))
      .filter((bot) => bot.creatorUid === uid)
      .map((bot) => botRecord(service, bot, uid)),
  );
}

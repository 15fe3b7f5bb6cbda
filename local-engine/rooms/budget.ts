import type { Engine } from '../context';
import { startOfDay } from '../homes/routines/days';
import { zoneOfAccount } from '../homes/settings/timeZone';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import type { Room } from './rooms';

/** What nobody knows the price of counts as much as the dearest models cost, in dollars for a million
 * tokens: a limit must hold in any case. */
const DEAREST = { input: 15, output: 75 };

const sum = `COALESCE(SUM(CASE WHEN isBilled THEN IFNULL(costUsd,
  (input * ${DEAREST.input} + output * ${DEAREST.output}) / 1e6) END), 0)`;

/** What the bots of a room have spent of its budget. */
export const usedBy = ({ db }: Pick<Engine, 'db'>, { id }: Pick<Room, 'id'>): number =>
  db.first<{ usd: number }>(`SELECT ${sum} AS usd FROM usage WHERE grantId = ?`, id)?.usd ?? 0;

/** The same for each of its bots. */
export const usedByBots = ({ db }: Pick<Engine, 'db'>, { id }: Pick<Room, 'id'>) =>
  new Map(
    db
      .all<{ botId: string; usd: number }>(
        `SELECT botId, ${sum} AS usd FROM usage WHERE grantId = ? GROUP BY botId`,
        id,
      )
      .map(({ botId, usd }) => [botId, usd]),
  );

export const isUsedUp = (engine: Pick<Engine, 'db'>, room: Room): boolean => {
  const { capUsd } = room.settings;
  return capUsd !== null && usedBy(engine, room) >= capUsd;
};

export const hasSpent = ({ db }: Pick<Engine, 'db'>, { id }: Room, turnId: string): boolean =>
  db.first('SELECT 1 FROM usage WHERE grantId = ? AND turnId = ?', id, turnId) !== undefined;

/** How many tokens all guests of the showcase together may use of the host's model in a day. */
const SHOWCASE_TOKENS = 200_000;

export const isShowcaseUsedUp = (
  { db, clock }: Pick<Engine, 'db' | 'clock'>,
  books: string,
): boolean =>
  (db.first<{ tokens: number | null }>(
    'SELECT SUM(input + output) AS tokens FROM usage WHERE grantId = ? AND at >= ?',
    books,
    startOfDay(clock.now(), zoneOfAccount(db, LOOPBACK_ACCOUNT)),
  )?.tokens ?? 0) >= SHOWCASE_TOKENS;

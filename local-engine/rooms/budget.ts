import { zoneOfAccount } from '../base/words/timeZone';
import type { Engine } from '../context';
import type { Room } from '../homes/rooms';
import { startOfDay } from '../homes/routines/days';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { IS_UNPRICED } from '../reach/models/usage';

/** In dollars for a million tokens. */
const DEAREST = { input: 15, output: 75 };

const known = 'SUM(costUsd) FILTER (WHERE isBilled)';
/** What nobody knows the price of counts as much as the dearest models cost. */
const counted = `SUM(IFNULL(costUsd, (input * ${DEAREST.input} + output * ${DEAREST.output}) / 1e6))
  FILTER (WHERE isBilled)`;

/** A limit must hold in any case; without one only what is known is said. */
const sumFor = ({ settings }: Room): string => (settings.capUsd === null ? known : counted);

/** What the bots of a room have spent of its budget. */
export const usedBy = ({ db }: Pick<Engine, 'db'>, room: Room): number =>
  db.first<{ usd: number | null }>(
    `SELECT ${sumFor(room)} AS usd FROM usage WHERE grantId = ?`,
    room.id,
  )?.usd ?? 0;

interface UsedByBot {
  botId: string;
  /** Null where nobody knows. */
  usd: number | null;
  isUnpriced: number;
}

/** The same for each of its bots. */
export const usedByBots = ({ db }: Pick<Engine, 'db'>, room: Room) =>
  new Map(
    db
      .all<UsedByBot>(
        `SELECT botId, ${sumFor(room)} AS usd, MAX(${IS_UNPRICED}) AS isUnpriced
          FROM usage WHERE grantId = ? GROUP BY botId`,
        room.id,
      )
      .map(({ botId, usd, isUnpriced }) => [botId, { usd, isUnpriced: isUnpriced === 1 }]),
  );

/** Whether answers came from a server that asks for no key. What it costs is known to nobody and counts
 * towards no limit. */
export const hasUncounted = ({ db }: Pick<Engine, 'db'>, { id }: Room): boolean =>
  db.first('SELECT 1 FROM usage WHERE grantId = ? AND NOT isBilled', id) !== undefined;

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

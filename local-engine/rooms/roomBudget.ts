import { startOfDay } from '../base/texts/startOfDay';
import { timeZoneOfAccount } from '../base/texts/timeZone';
import type { Engine } from '../context';
import { IS_UNPRICED } from '../integrations/models/modelUsage';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import type { Room } from '../workspaces/rooms';

/** US dollars per million tokens. */
const FALLBACK_PRICE = { input: 15, output: 75 };

const knownCostSql = 'SUM(costUsd) FILTER (WHERE isBilled)';
/** Usage without a known price counts at the rate of the most expensive models. */
const estimatedCostSql = `SUM(IFNULL(costUsd, (input * ${FALLBACK_PRICE.input} + output * ${FALLBACK_PRICE.output}) / 1e6))
  FILTER (WHERE isBilled)`;

/**
 * With a limit, unknown prices are estimated so that the limit holds. Without a limit, only known
 * costs are shown.
 */
const costSqlFor = ({ settings }: Room): string =>
  settings.capUsd === null ? knownCostSql : estimatedCostSql;

/** In US dollars. */
export const getRoomSpend = ({ db }: Pick<Engine, 'db'>, room: Room): number =>
  db.first<{ usd: number | null }>(
    `SELECT ${costSqlFor(room)} AS usd FROM usage WHERE grantId = ?`,
    room.id,
  )?.usd ?? 0;

interface BotSpend {
  botId: string;
  /** Null if the price is unknown. */
  usd: number | null;
  isUnpriced: number;
}

const indexByBot = (rows: BotSpend[]) =>
  new Map(rows.map(({ botId, usd, isUnpriced }) => [botId, { usd, isUnpriced: isUnpriced === 1 }]));

/** What the room has paid for each of its bots. */
export const getSpendByBot = ({ db }: Pick<Engine, 'db'>, room: Room) =>
  indexByBot(
    db.all<BotSpend>(
      `SELECT botId, ${costSqlFor(room)} AS usd, MAX(${IS_UNPRICED}) AS isUnpriced
        FROM usage WHERE grantId = ? GROUP BY botId`,
      room.id,
    ),
  );

/**
 * What the owners of the bots have paid for them in this room. It counts towards no limit, so a
 * sum with an unknown price in it is left out instead of estimated.
 */
export const getOwnerSpendByBot = ({ db }: Pick<Engine, 'db'>, { id }: Room) =>
  indexByBot(
    db.all<BotSpend>(
      `SELECT grants.botId, IIF(MAX(${IS_UNPRICED}), NULL, ${knownCostSql}) AS usd, 0 AS isUnpriced
        FROM usage JOIN grants ON grants.id = grantId WHERE guestId = ? GROUP BY grants.botId`,
      id,
    ),
  );

/**
 * Returns whether answers came from a server that needs no API key. Their cost is unknown and
 * counts towards no limit.
 */
export const hasUnbilledUsage = ({ db }: Pick<Engine, 'db'>, { id }: Room): boolean =>
  db.first('SELECT 1 FROM usage WHERE grantId = ? AND NOT isBilled', id) !== undefined;

export const isRoomBudgetUsedUp = (engine: Pick<Engine, 'db'>, room: Room): boolean => {
  const { capUsd } = room.settings;
  return capUsd !== null && getRoomSpend(engine, room) >= capUsd;
};

export const hasTurnCost = ({ db }: Pick<Engine, 'db'>, { id }: Room, turnId: string): boolean =>
  db.first('SELECT 1 FROM usage WHERE grantId = ? AND turnId = ?', id, turnId) !== undefined;

const SHOWCASE_DAILY_TOKENS = 200_000;

export const isShowcaseBudgetUsedUp = (
  { db, clock }: Pick<Engine, 'db' | 'clock'>,
  grantId: string,
): boolean =>
  (db.first<{ tokens: number | null }>(
    'SELECT SUM(input + output) AS tokens FROM usage WHERE grantId = ? AND at >= ?',
    grantId,
    startOfDay(clock.now(), timeZoneOfAccount(db, LOOPBACK_ACCOUNT)),
  )?.tokens ?? 0) >= SHOWCASE_DAILY_TOKENS;

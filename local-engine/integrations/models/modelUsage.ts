import type { LanguageModelUsage } from 'ai';
import { jsonFieldSql } from '../../base/database/jsonFieldSql';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { ModelSelection } from '../../wire';
import { listBots } from '../../workspaces/bots/bots';
import { readCost } from '../../workspaces/settings/spendRules';
import { costOf } from './prices';
import { listProviders } from './providers';
import { readTokenUsage, type TokenUsage } from './tokenUsage';

interface UsageSource {
  /** ID of the turn that sent the request. */
  id: string;
  w: Workspace;
  botId: string;
  threadId: string;
  /** The grant by which a guest used the bot. Absent if no guest did. */
  grantId?: string;
}

/**
 * Returns the cost of a request, or null if it is free or its price is unknown. Models count as
 * free if their provider has no API key.
 */
export function calculateCost(
  w: Workspace,
  { instanceId, model }: ModelSelection,
  tokens: TokenUsage,
) {
  const provider = listProviders(w).find((one) => one.id === instanceId);
  const isBilled = provider?.hasKey ?? false;
  const price = provider?.models.find((one) => one.id === model)?.price;
  return { isBilled, cost: isBilled ? costOf(model, tokens, price) : null };
}

/**
 * Records the usage of a request. `estimate` is used if the server reports none. The cost is
 * stored now, so later price changes do not affect it. Returns whether the request cost an
 * unknown amount.
 */
export function recordUsage(
  source: UsageSource,
  choice: ModelSelection,
  usage: Partial<LanguageModelUsage>,
  estimate?: Pick<TokenUsage, 'input' | 'output'>,
): { isUnpriced: boolean } {
  const tokens = readTokenUsage(usage) ?? { input: 0, output: 0, ...estimate, cachedInput: 0 };
  const { input, cachedInput, output } = tokens;
  const { isBilled, cost: listed } = calculateCost(source.w, choice, tokens);
  const charged = readCost(usage.raw?.cost) ?? readCost(listed);
  const cost = isBilled && input + output > 0 ? charged : null;
  const { instanceId, model } = choice;
  insertUsage(source, { instanceId, model, input, output, cachedInput, cost, isBilled });
  return { isUnpriced: isBilled && cost === null };
}

/** Records the cost of an image or a video, which has no tokens. Null if the cost is unknown. */
export function recordCost(source: UsageSource, choice: ModelSelection, cost: number | null): void {
  insertUsage(source, { ...choice, input: 0, output: 0, cachedInput: 0, cost, isBilled: true });
}

/**
 * Records the tokens of a voice call. Their cost is unknown, because sound and text have different
 * prices.
 */
export function recordVoiceTokens(
  source: UsageSource,
  choice: ModelSelection,
  { input, cachedInput, output }: TokenUsage,
  isBilled: boolean,
): void {
  insertUsage(source, { ...choice, input, cachedInput, output, cost: null, isBilled });
}

interface UsageRecord extends ModelSelection {
  input: number;
  output: number;
  cachedInput: number;
  cost: number | null;
  isBilled: boolean;
}

function insertUsage({ id, w, botId, threadId, grantId }: UsageSource, spent: UsageRecord): void {
  const { instanceId, model, input, output, cachedInput, cost, isBilled } = spent;
  w.db.run(
    `INSERT INTO usage (accountId, botId, threadId, turnId, at, instanceId, model, input, output,
        cachedInput, costUsd, isBilled, grantId)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    w.accountId,
    botId,
    threadId,
    id,
    w.clock.now(),
    instanceId,
    model,
    input,
    output,
    cachedInput,
    cost,
    Number(isBilled),
    grantId ?? null,
  );
}

/** SQL condition for paid requests whose cost is unknown. */
export const IS_UNPRICED = 'isBilled AND costUsd IS NULL AND input + output > 0';

/** Rows of earlier versions have no turn ID, so each counts as one turn. */
const sumsSql = `
  COUNT(DISTINCT COALESCE(turnId, seq)) AS turns,
  COALESCE(SUM(input), 0) AS input,
  COALESCE(SUM(output), 0) AS output,
  COALESCE(SUM(cachedInput), 0) AS cachedInput,
  SUM(costUsd) AS costUsd,
  SUM(costUsd) FILTER (WHERE isBilled) AS billableUsd,
  COALESCE(MAX(isBilled), 0) AS isBilled,
  COALESCE(MAX(isBilled AND costUsd IS NULL), 0) AS isUnpriced`;

interface Sums {
  turns: number;
  input: number;
  output: number;
  cachedInput: number;
  costUsd: number | null;
  billableUsd: number | null;
  isBilled: number;
  isUnpriced: number;
}

export type Grouping = 'bot' | 'model';

interface Period {
  /** The start is included, the end is not. */
  start: number;
  end: number;
}

/** Grant ID for the usage of all demos in the showcase. */
export const SHOWCASE_GRANT_ID = 'showcase';

/**
 * SQL for the bot to which usage is attributed. Rooms use a copy of a bot, so the original is
 * looked up. The bots of showcase demos are soon deleted, so their usage is listed under one
 * common ID.
 */
const spenderSql = `CASE WHEN grantId = '${SHOWCASE_GRANT_ID}' THEN grantId ELSE COALESCE(
  (SELECT lent.botId FROM grants JOIN botInvites lent ON lent.id = inviteId
    WHERE grants.botId = usage.botId AND ownerId = usage.accountId LIMIT 1), botId) END`;

/** Without a cost, the result is zero, or null if the price of a paid request is unknown. */
function describeSums({ isBilled, isUnpriced, costUsd, billableUsd, ...row }: Sums) {
  const unknown = isUnpriced === 1 ? null : 0;
  return {
    ...row,
    costUsd: costUsd ?? unknown,
    billableUsd: billableUsd ?? unknown,
    billed: isBilled === 1,
    unpriced: isUnpriced === 1,
  };
}

/** Returns the usage of a period. Bots or models with the highest usage come first. */
export function reportUsage(w: Workspace, { start, end }: Period, groupBy: Grouping) {
  const inPeriod = 'FROM usage WHERE accountId = ? AND at >= ? AND at < ?';
  const values = [w.accountId, start, end];
  const [total] = w.db.all<Sums>(`SELECT ${sumsSql} ${inPeriod}`, ...values);
  const [free] = w.db.all<Sums>(`SELECT ${sumsSql} ${inPeriod} AND NOT isBilled`, ...values);
  const columns = groupBy === 'bot' ? 'spenderId' : 'instanceId, model';
  const groups = w.db.all<Sums & UsageGroup>(
    `SELECT ${groupBy === 'bot' ? `${spenderSql} AS spenderId` : columns}, ${sumsSql} ${inPeriod}
      GROUP BY ${columns} ORDER BY SUM(input - cachedInput + output) DESC, ${columns}`,
    ...values,
  );
  const nameOf = groupBy === 'bot' ? createBotLabels(w) : createModelLabels(w);
  return {
    groups: groups.map(({ spenderId, instanceId, model, ...row }) => ({
      key: groupBy === 'bot' ? spenderId : `${instanceId}/${model}`,
      label: nameOf({ spenderId, instanceId, model }),
      ...describeSums(row),
    })),
    total: total && describeSums(total),
    notBilled: {
      usd: free?.costUsd ?? 0,
      turns: free?.turns ?? 0,
      tokens: free ? free.input - free.cachedInput + free.output : 0,
    },
  };
}

interface UsageGroup {
  spenderId: string;
  instanceId: string;
  model: string;
}

function createBotLabels(w: Workspace) {
  const names = new Map(listBots(w).map(({ id, settings }) => [id, settings.name]));
  names.set(SHOWCASE_GRANT_ID, translate(w, 'Explore bots'));
  // A bot that another person has brought into a room of this account belongs to that person's
  // workspace.
  const sql = `SELECT ${jsonFieldSql('record', '$.name')} AS name FROM bots WHERE id = ?`;
  const nameElsewhere = (id: string) => w.db.first<{ name: string }>(sql, id)?.name;
  return ({ spenderId: id }: UsageGroup) =>
    names.get(id) ?? nameElsewhere(id) ?? translate(w, 'A deleted bot');
}

function createModelLabels(w: Workspace) {
  const providers = new Map(listProviders(w).map((one) => [one.id, one]));
  return ({ instanceId, model }: UsageGroup) => {
    const provider = providers.get(instanceId);
    const label = provider?.models.find(({ id }) => id === model)?.label ?? model;
    return provider ? `${label} · ${provider.name}` : label;
  };
}

/** The usage of a bot includes that of its copies in rooms for which this account pays. */
export function readUsageSince(w: Workspace, start: number, botId?: string) {
  const sql = `SELECT COALESCE(SUM(costUsd), 0) AS usd,
      COALESCE(SUM(input - cachedInput + output), 0) AS tokens
    FROM usage WHERE accountId = ? AND at >= ? AND
      (?3 IS NULL OR botId = ?3 OR (grantId IS NOT NULL AND ${spenderSql} = ?3))`;
  const row = w.db.first<{ usd: number; tokens: number }>(sql, w.accountId, start, botId ?? null);
  return row ?? { usd: 0, tokens: 0 };
}

export function readCostSince(w: Workspace, instanceId: string, start: number): number {
  const sql = `SELECT COALESCE(SUM(costUsd), 0) AS usd FROM usage
    WHERE accountId = ? AND at >= ? AND instanceId = ?`;
  return w.db.first<{ usd: number }>(sql, w.accountId, start, instanceId)?.usd ?? 0;
}

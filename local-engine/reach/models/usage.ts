import type { LanguageModelUsage } from 'ai';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { listBots } from '../../homes/bots/bots';
import type { ModelSelection } from '../../wire';
import { readTokens, type Tokens } from './countedTokens';
import { costOf } from './prices';
import { listProviders } from './providers';

interface Spender {
  /** The turn for which a model was asked. */
  id: string;
  w: Workspace;
  botId: string;
  threadId: string;
  /** For whom it was asked, where that is a guest. */
  grantId?: string;
}

/** What tokens cost at the place that has the model: null where nothing is to be paid, or where nobody
 * knows how much. Whoever charges for a model asks for a key. */
export function priceOf(w: Workspace, { instanceId, model }: ModelSelection, tokens: Tokens) {
  const provider = listProviders(w).find((one) => one.id === instanceId);
  const isBilled = provider?.hasKey ?? false;
  const price = provider?.models.find((one) => one.id === model)?.price;
  return { isBilled, cost: isBilled ? costOf(model, tokens, price) : null };
}

/** Writes down what a request has used; `guess` counts where the server has not. What it costs is
 * settled now: later prices change nothing. Tells whether money was spent and nobody knows how much. */
export function noteUsage(
  spender: Spender,
  choice: ModelSelection,
  usage: Partial<LanguageModelUsage>,
  guess?: Pick<Tokens, 'input' | 'output'>,
): { isUnpriced: boolean } {
  const tokens = readTokens(usage) ?? { input: 0, output: 0, ...guess, cachedInput: 0 };
  const { input, cachedInput, output } = tokens;
  const { isBilled, cost: listed } = priceOf(spender.w, choice, tokens);
  const charged = typeof usage.raw?.cost === 'number' ? usage.raw.cost : listed;
  const cost = isBilled && input + output > 0 ? charged : null;
  const { instanceId, model } = choice;
  store(spender, { instanceId, model, input, output, cachedInput, cost, isBilled });
  return { isUnpriced: isBilled && cost === null };
}

/** Writes down what has no tokens: a picture or a film. Null: nobody knows what it costs. */
export function noteCost(spender: Spender, choice: ModelSelection, cost: number | null): void {
  store(spender, { ...choice, input: 0, output: 0, cachedInput: 0, cost, isBilled: true });
}

interface Spent extends ModelSelection {
  input: number;
  output: number;
  cachedInput: number;
  cost: number | null;
  isBilled: boolean;
}

function store({ id, w, botId, threadId, grantId }: Spender, spent: Spent): void {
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

/** Whether somebody charges for an answer, and nobody knows how much. */
export const IS_UNPRICED = 'isBilled AND costUsd IS NULL AND input + output > 0';

/** Rows of earlier versions name no turn: each counts as one. */
const sums = `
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
  /** The first moment that counts, and the first that does not any more. */
  start: number;
  end: number;
}

/** The books of the demos that visitors hold. */
export const SHOWCASE_BOOKS = 'showcase';

/** For which bot of the account something was spent. In a room speaks a copy of it; whoever tries a
 * bot of the showcase talks to one that is gone soon. */
const spender = `CASE WHEN grantId = '${SHOWCASE_BOOKS}' THEN grantId ELSE COALESCE(
  (SELECT lent.botId FROM grants JOIN botInvites lent ON lent.id = inviteId
    WHERE grants.botId = usage.botId AND ownerId = usage.accountId LIMIT 1), botId) END`;

/** Where no price is missing, what nobody has charged for has cost nothing. */
function describe({ isBilled, isUnpriced, costUsd, billableUsd, ...row }: Sums) {
  const unknown = isUnpriced === 1 ? null : 0;
  return {
    ...row,
    costUsd: costUsd ?? unknown,
    billableUsd: billableUsd ?? unknown,
    billed: isBilled === 1,
    unpriced: isUnpriced === 1,
  };
}

/** What the bots have used in a period, the thirstiest first. */
export function reportUsage(w: Workspace, { start, end }: Period, groupBy: Grouping) {
  const inPeriod = 'FROM usage WHERE accountId = ? AND at >= ? AND at < ?';
  const values = [w.accountId, start, end];
  const [total] = w.db.all<Sums>(`SELECT ${sums} ${inPeriod}`, ...values);
  const [free] = w.db.all<Sums>(`SELECT ${sums} ${inPeriod} AND NOT isBilled`, ...values);
  const columns = groupBy === 'bot' ? 'spenderId' : 'instanceId, model';
  const groups = w.db.all<Sums & Source>(
    `SELECT ${groupBy === 'bot' ? `${spender} AS spenderId` : columns}, ${sums} ${inPeriod}
      GROUP BY ${columns} ORDER BY SUM(input - cachedInput + output) DESC, ${columns}`,
    ...values,
  );
  const nameOf = groupBy === 'bot' ? namesOfBots(w) : namesOfModels(w);
  return {
    groups: groups.map(({ spenderId, instanceId, model, ...row }) => ({
      key: groupBy === 'bot' ? spenderId : `${instanceId}/${model}`,
      label: nameOf({ spenderId, instanceId, model }),
      ...describe(row),
    })),
    total: total && describe(total),
    notBilled: {
      usd: free?.costUsd ?? 0,
      turns: free?.turns ?? 0,
      tokens: free ? free.input - free.cachedInput + free.output : 0,
    },
  };
}

interface Source {
  spenderId: string;
  instanceId: string;
  model: string;
}

function namesOfBots(w: Workspace) {
  const names = new Map(listBots(w).map(({ id, settings }) => [id, settings.name]));
  names.set(SHOWCASE_BOOKS, phrase(w, 'Explore bots'));
  // A bot that somebody else has brought into a room of this account lives there.
  const sql = "SELECT record ->> '$.name' AS name FROM bots WHERE id = ?";
  const nameElsewhere = (id: string) => w.db.first<{ name: string }>(sql, id)?.name;
  return ({ spenderId: id }: Source) =>
    names.get(id) ?? nameElsewhere(id) ?? phrase(w, 'A deleted bot');
}

function namesOfModels(w: Workspace) {
  const providers = new Map(listProviders(w).map((one) => [one.id, one]));
  return ({ instanceId, model }: Source) => {
    const provider = providers.get(instanceId);
    const label = provider?.models.find(({ id }) => id === model)?.label ?? model;
    return provider ? `${label} · ${provider.name}` : label;
  };
}

/** What was used since a moment, by one bot or by all of them. */
export function usedSince(w: Workspace, start: number, botId?: string) {
  const sql = `SELECT COALESCE(SUM(costUsd), 0) AS usd,
      COALESCE(SUM(input - cachedInput + output), 0) AS tokens
    FROM usage WHERE accountId = ? AND at >= ? AND (?3 IS NULL OR botId = ?3)`;
  const row = w.db.first<{ usd: number; tokens: number }>(sql, w.accountId, start, botId ?? null);
  return row ?? { usd: 0, tokens: 0 };
}

/** What one kind of model has cost since a moment. */
export function spentOn(w: Workspace, instanceId: string, start: number): number {
  const sql = `SELECT COALESCE(SUM(costUsd), 0) AS usd FROM usage
    WHERE accountId = ? AND at >= ? AND instanceId = ?`;
  return w.db.first<{ usd: number }>(sql, w.accountId, start, instanceId)?.usd ?? 0;
}

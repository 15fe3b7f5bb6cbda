/*
 * The first two tests talk to the main bot over HTTP as a user would, then read its stored data
 * back from the data endpoint. The third skips the chat once the file is attached and calls the
 * `run` functions of the tools directly, so that errors and exact texts can be checked. A new
 * engine is started before each test and removed after it, so no table is carried over.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { Turn } from '../turn/turn';
import { dataTools } from './dataTools';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const sendAndReadAnswer = async (text: string) => {
  const { id, threadId } = await tolva.mainBot();
  await tolva.call('POST', `/api/bots/${id}/messages`, { text, threadId, sendId: text });
  return (await tolva.waitUntilIdle()).at(-1)?.text;
};

test('the practice bot saves a table from the conversation as data', async () => {
  expect(await sendAndReadAnswer('table')).toContain('| Monday |');
  // This message holds no figures itself, so the row must come from the table in the previous
  // answer.
  expect(await sendAndReadAnswer('Keep these figures as data')).toContain(
    '| 656 | 1,765 | 6,086.8 |',
  );
  const { body } = await tolva.call('GET', `/api/bots/${(await tolva.mainBot()).id}/data`);
  expect(body).toMatchObject({
    tables: [{ name: 'figures', rows: 6, columns: 5 }],
    sheet: { cards: [{ title: 'figures: total', rowCount: 1 }] },
  });
});

test('the practice bot saves an attached CSV file as data and adds up its columns', async () => {
  const { id } = await tolva.mainBot();
  const uploadCsv = async (name: string, body: string) => {
    const init = { method: 'POST', headers: { 'content-type': 'text/csv' }, body };
    const { path } = await (await tolva.fetch(`/api/files?name=${name}`, init)).json();
    return `<attached-file path="${path}" name="${name}" />`;
  };
  const shop = await uploadCsv('shop.csv', 'item;price\nTea;4,50\nMilk;2');
  // `letter.csv` is attached last but holds a single line and no table. The later check of
  // `tables` allows exactly one entry, so the bot must pass over it and save `shop`.
  await sendAndReadAnswer(`${shop} ${await uploadCsv('letter.csv', 'Dear Anna')} hello`);
  // The total is 4,50 + 2 = 6.5, which needs the decimal comma to be read as part of a number.
  expect(await sendAndReadAnswer('Keep these figures as data')).toContain('| 6.5 |');
  const { body } = await tolva.call('GET', `/api/bots/${id}/data`);
  expect(body).toMatchObject({ tables: [{ name: 'shop', rows: 2, columns: 2 }] });
});

test('a model loads an attached CSV file, changes it by SQL and saves a result', async () => {
  const { id: botId, threadId } = await tolva.mainBot();
  const sent = await tolva.fetch(`/api/files?name=shop.csv`, {
    method: 'POST',
    headers: { 'content-type': 'text/csv' },
    body: 'item;price\nTea;4,50\n"Oat | milk";2',
  });
  const { path } = (await sent.json()) as { path: string };
  await sendAndReadAnswer(`<attached-file path="${path}" name="shop.csv" /> hello`);

  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { signal } = new AbortController();
  const run = async (name: string, input = {}) => {
    const tool = dataTools.find((one) => one.name === name);
    // The cast hides that this turn has just four fields. Tools that need more, such as `post` in
    // `data_export`, can't be run through this helper.
    const result = await tool?.run?.({ w, botId, threadId, signal } as Turn, input);
    return typeof result === 'string' ? result : result?.text;
  };
  await expect(run('data_load', { file: 'other.csv', table: 'shop' })).rejects.toThrow('no file');
  expect(await run('data_load', { file: 'shop.csv', table: 'shop' })).toContain('2 rows');
  // Without `replace`, an existing table must stay as it is. The next call shows that the flag
  // lifts this.
  await expect(run('data_load', { file: 'shop.csv', table: 'shop' })).rejects.toThrow('exists');
  await run('data_load', { file: 'shop.csv', table: 'shop', replace: true });
  // Of the prices 4.5 and 2, one is above 4. As texts, both would compare as greater than a number
  // in SQLite, so the count also shows that the column holds numbers.
  expect(await run('data_sql', { sql: 'UPDATE shop SET price = 5 WHERE price > 4' })).toContain(
    '1',
  );
  expect(await run('data_sql', { sql: 'SELECT * FROM shop' })).toBe(
    '| item | price |\n| --- | --- |\n| Tea | 5 |\n| Oat \\| milk | 2 |',
  );
  await run('data_show', {
    title: 'Dear',
    sql: 'WITH dear AS (SELECT * FROM shop) SELECT * FROM dear',
  });
  expect(await run('data_describe')).toContain('- result "Dear", 2 rows');
  // SQL must not reach files outside the tables, so the call has to fail instead of returning
  // their content.
  await expect(run('data_sql', { sql: "SELECT readfile('/etc/hostname')" })).rejects.toThrow();
});

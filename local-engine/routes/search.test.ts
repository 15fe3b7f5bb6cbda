/*
 * Checks the search through the HTTP interface of a real test engine, from how words are matched
 * and marked to paging, archived chats, skills and index updates. The tests share one engine and
 * its data, so each brings words of its own, such as heron or marmot, to keep earlier messages out
 * of its results. Some states are set directly in the database or through the `/__control` route.
 * Wherever text is indexed in the background, a test waits for that work before it searches.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestEngine } from '../testEngine';
import { search } from '../workspaces/search/search';

interface Hit {
  type: string;
  title: string;
  snippet?: string;
  role?: string;
  memoryPath?: string;
  isPutAway?: boolean;
}

/**
 * Not constant, because the test of long messages replaces it with the restarted engine. Helpers
 * must read it at each call and not keep a copy.
 */
let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start();
});
afterAll(() => engine.remove());

/**
 * `more` is appended as it is, so it must begin with `&` and be encoded already. Only `q` is
 * encoded here.
 */
async function find(q: string, more = ''): Promise<Hit[]> {
  const path = `/api/tolva-search?q=${encodeURIComponent(q)}${more}`;
  return (await engine.call<{ results: Hit[] }>('GET', path)).body.results;
}

/** Only messages of the user, because the practice bot repeats their text. */
const findUserMessages = async (q: string, more = '') =>
  (await find(q, `&scope=messages${more}`))
    .filter(({ role }) => role === 'user')
    .map(({ snippet }) => snippet);

/**
 * Waits for the bot to finish, so that its reply is not written while the test searches. Returns
 * the id of the user's message, not of the reply.
 */
async function write(text: string): Promise<string> {
  const { body } = await engine.send(text);
  await engine.waitUntilIdle();
  return (body.message as { id: string }).id;
}

it('finds parts of words in both languages, marks them and escapes the other text', async () => {
  await write('The bill of <Müller & Sons> arrived');
  await write('Счёт от Ёлкина пришёл вчера');
  const bill = 'The bill of &lt;Müller &amp; Sons&gt; arrived';
  // The marks are placed in the escaped text, and they cover only the matched part: "RRIVE" gives
  // a<mark>rrive</mark>d. The queries also show that case, the order of the words and marks on
  // letters (ü, ё) do not matter.
  for (const [query, found] of [
    ['RRIVE', bill.replace('rrive', '<mark>rrive</mark>')],
    ['sons bill', bill.replace('bill', '<mark>bill</mark>').replace('Sons', '<mark>Sons</mark>')],
    ['muller', bill.replace('Müller', '<mark>Müller</mark>')],
    ['елкин счет', '<mark>Счёт</mark> от <mark>Ёлкин</mark>а пришёл вчера'],
    ['от', 'Счёт <mark>от</mark> Ёлкина пришёл вчера'],
  ]) {
    expect(await findUserMessages(query as string)).toEqual([found]);
  }
  // Every word must occur, so "bill zebra" finds nothing although "bill" does. A lone quotation
  // mark or blanks must give an empty list, not a syntax error of the search.
  for (const nothing of ['zebra', 'bill zebra', '"', '  ']) expect(await find(nothing)).toEqual([]);
});

it('finds words of one or two letters among thousands of newer messages', async () => {
  await write('The figures of Q4 go to ИП Орлов over 5G');
  const { id: botId, threadId } = await engine.mainBot();
  // Puts 2500 newer messages on top, so a search that looks only through the latest ones would
  // miss the sentence.
  await engine.call('POST', '/__control', { do: 'fill', botId, threadId, count: 2500 });
  for (const query of ['q4', '5G', 'ип', 'figures Q4', 'орлов ип 5g']) {
    // The query is part of the compared value, so a failure shows which one it was.
    expect([query, await findUserMessages(query)]).toEqual([
      query,
      [expect.stringMatching(/Орлов/)],
    ]);
  }
  expect(await findUserMessages('q4 zebra')).toEqual([]);
});

it('finds thread titles and messages, without routines and other bots', async () => {
  const { id } = await engine.mainBot();
  const postMessage = (threadId: unknown) =>
    engine.call('POST', '/__control', {
      do: 'say',
      botId: id,
      threadId,
      message: { text: 'A heron flew by' },
    });
  const thread = await engine.call<{ task: { threadId: string } }>(
    'POST',
    `/api/bots/${id}/tasks`,
    {
      title: 'Herons of the delta',
    },
  );
  const { threadId } = thread.body.task;
  await postMessage(threadId);
  expect((await find('heron')).map(({ type }) => type)).toEqual(['thread', 'message']);
  // "delta" occurs only in the title and "flew" only in the message. The words may be spread over
  // both, and the message is then the single result.
  expect(await find('delta flew')).toMatchObject([{ snippet: 'A heron <mark>flew</mark> by' }]);
  expect(await find('delta zebra')).toEqual([]);
  // Turns the chat into a routine run. By default both hits then vanish, and `exclude_cron=0`
  // brings back the title and the message, hence the two results below.
  engine.engine.db.run(`UPDATE threads SET record = '{"automation":true}' WHERE id = ?`, threadId);
  expect(await find('heron')).toEqual([]);
  expect(await find('heron', '&exclude_cron=0')).toHaveLength(2);
  expect(await find('heron', '&exclude_cron=0&bot_id=other')).toEqual([]);
});

it('returns all matches page by page, on request also those in routine runs', async () => {
  const { id: botId } = await engine.mainBot();
  const fill = { do: 'fill', botId, count: 1 };
  const { body } = await engine.call('POST', '/__control', fill);
  const threadId = String(body.threadId);
  const written = [];
  for (let at = 0; at < 7; at += 1) {
    const message = { text: `marmot ${at}` };
    await engine.call('POST', '/__control', { do: 'say', botId, threadId, message });
    written.push(`<mark>marmot</mark> ${at}`);
  }
  const asRoutine = `UPDATE threads SET record = '{"automation":true}' WHERE id = ?`;
  engine.engine.db.run(asRoutine, threadId);
  expect(await find('marmot')).toEqual([]);
  const found: string[] = [];
  const sizes: number[] = [];
  let after = '';
  // Follows `next` until the engine sends none. Seven matches with a limit of 3 give pages of 3, 3
  // and 1.
  do {
    const path = `/api/tolva-search?q=marmot&exclude_cron=0&limit=3${after && `&after=${after}`}`;
    const { body } = await engine.call<{ results: Hit[]; next?: string }>('GET', path);
    found.push(...body.results.map(({ snippet = '' }) => snippet));
    sizes.push(body.results.length);
    after = body.next ?? '';
  } while (after);
  // The newest match comes first, hence the reversal. Comparing the whole list also reveals a
  // match that is repeated or lost between two pages.
  expect([found, sizes]).toEqual([written.reverse(), [3, 3, 1]]);
  // Old runs of routines are archived automatically.
  engine.engine.db.run('UPDATE threads SET archivedAt = 5 WHERE id = ?', threadId);
  expect(await find('marmot', '&exclude_cron=0')).toHaveLength(7);
  // Neither value is a place that the engine has given out as `next`, and it must answer 404
  // instead of starting again at the first page.
  for (const place of ['x', '7.1']) {
    const { status } = await engine.call('GET', `/api/tolva-search?q=marmot&after=${place}`);
    expect(status).toBe(404);
  }
});

it('marks archived chats in the results, but not archived routine runs', async () => {
  const { id: botId } = await engine.mainBot();
  // Sets title, archive time and record by SQL, after the message is written, because one call
  // then covers states that differ only in these columns.
  const put = async (title: string, text: string, archivedAt: number, settings = '{}') => {
    const fill = { do: 'fill', botId, count: 1 };
    const { threadId } = (await engine.call('POST', '/__control', fill)).body;
    const message = { text };
    await engine.call('POST', '/__control', { do: 'say', botId, threadId, message });
    const sql = 'UPDATE threads SET title = ?, archivedAt = ?, record = ? WHERE id = ?';
    engine.engine.db.run(sql, title, archivedAt, settings, String(threadId));
  };
  await put('Osprey', 'It has landed', 5);
  await put('Osprey, still being copied', 'Osprey', 0);
  await put('Osprey of the morning', 'An osprey', 5, '{"automation":true}');
  const rows = (await find('osprey', '&exclude_cron=0')).map((hit) => ({
    title: hit.title,
    isPutAway: hit.isPutAway,
  }));
  // The thread with `archivedAt` 0 is missing although its title and text both match. The routine
  // run is listed but not marked as put away, even though it has an archive time like the first
  // chat.
  expect(rows).toEqual([
    { title: 'Osprey', isPutAway: true },
    { title: 'Osprey of the morning', isPutAway: undefined },
  ]);
  expect(await find('landed')).toMatchObject([{ type: 'message', isPutAway: true }]);
});

it('updates the search index when a message changes or is deleted', async () => {
  const id = await write('The walrus sings');
  const { db } = engine.engine;
  // Changes the row directly, past the code that normally writes messages. The index must
  // therefore follow the table itself, for updates and for the deletion below.
  const change = "UPDATE messages SET record = json_set(record, '$.text', 'An otter') WHERE id = ?";
  db.run(change, id);
  expect(await findUserMessages('walrus')).toEqual([]);
  expect(await findUserMessages('otter')).toEqual(['An <mark>otter</mark>']);
  db.run('DELETE FROM messages WHERE id = ?', id);
  expect(await findUserMessages('otter')).toEqual([]);
});

it('finds all words of a long message, also if the engine ended before it was indexed', async () => {
  // Gives 60,000 different words, from "word0" to "word1aan", the number 59,999 in base 36.
  // "Pelican" and "cormorant" stand at opposite ends, so a query for both succeeds only if the
  // whole text counts as one message.
  const filling = Array.from({ length: 60_000 }, (_, index) => `word${index.toString(36)}`);
  const text = ['Pelican', ...filling, 'Q7', 'cormorant'].join(' ');
  const { body } = await engine.send(text);
  const { id } = body.message as { id: string };
  // A long text is indexed after the send call has returned. Without this wait, words near the end
  // might not be found yet.
  await engine.engine.longTexts.done;
  for (const query of [
    'pelican',
    'cormorant',
    'pelican cormorant',
    'q7 pelican',
    'word1 ormoran',
  ]) {
    expect([query, (await findUserMessages(query)).length]).toEqual([query, 1]);
  }
  expect(await findUserMessages('pelican zebra')).toEqual([]);
  const change = (changed: string) =>
    engine.engine.db.run(
      "UPDATE messages SET record = json_set(record, '$.text', ?) WHERE id = ?",
      ...[changed, id],
    );
  // Deliberately not followed by a wait: the restart comes while the new text may still be
  // unindexed, and the next engine has to finish the work.
  change(text.replace('cormorant', 'gannet'));
  engine = await engine.restart();
  await engine.engine.longTexts.done;
  expect(await findUserMessages('cormorant')).toEqual([]);
  expect(await findUserMessages('gannet pelican')).toHaveLength(1);
  // A short text replaces the long one. The old words must be gone at once, without waiting for
  // the background work.
  change('A puffin');
  expect(await findUserMessages('pelican')).toEqual([]);
  expect(await findUserMessages('puffin')).toHaveLength(1);
});

it('finds the skills of a bot, also those that are switched off', async () => {
  const { id } = await engine.mainBot();
  const text = '---\nname: price-list\ndescription: Price list.md\n---\n\nRye bread costs 4.20';
  await engine.call('POST', `/api/bots/${id}/skills`, { name: 'price-list', text });
  await engine.call('PATCH', `/api/bots/${id}/skills/price-list`, { enabled: false });
  // "rye bread" occurs in the body of the skill and "price list" in its description, so both parts
  // are searched.
  for (const query of ['rye bread', 'price list']) {
    const found = (await find(query)).filter(({ type }) => type === 'skill');
    expect(found).toMatchObject([{ title: 'price-list', botId: id }]);
  }
  expect((await find('rye bread', '&scope=messages')).map(({ type }) => type)).not.toContain(
    'skill',
  );
});

it('searches for the beginning of an endless query of a model', async () => {
  await write('Grandmother bakes a plum cake');
  const w = workspaceOf(engine.engine, LOOPBACK_ACCOUNT);
  // About 300,000 characters, of which only the first 300 match the message. As all words must
  // occur and "zebra" does not, a result proves that the rest of the query was cut off.
  const text = `${'plum cake '.repeat(30)}${'zebra '.repeat(50_000)}`;
  const query = { text, scope: 'messages', withoutRoutines: false, limit: 5 } as const;
  expect((await search(w, query)).results).not.toEqual([]);
});

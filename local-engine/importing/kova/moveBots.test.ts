/*
 * Tests the move of bots, chats, memory and passwords from a Kova folder into a running engine,
 * through its HTTP routes. Each test builds its own folder and engine with start(), and both are
 * removed after it. Most tests then call move(), change something in Kova or here, and move again
 * to see what is added, kept or left alone. The vault tests have two steps as well: a discovery
 * returns a token, which the transfer has to send back.
 */
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import type { MigrationDocument } from '../../../src/engine/migration/migrationDocument';
import { findOrCreateAccount } from '../../people/accounts';
import { openSession } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { KovaFolder } from './testing/kovaFolder';

/**
 * Both are shared with the helpers, which read them at each call. A test that restarts the engine
 * must therefore assign the new one here, or the helpers would keep calling the old one.
 */
let engine: TestEngine;
let kova: KovaFolder;

async function start(bots: ConstructorParameters<typeof KovaFolder>[0], head?: object) {
  kova = new KovaFolder(bots, head);
  engine = await TestEngine.start({ kovaFolder: kova.path });
}
afterEach(async () => {
  await engine.remove();
  // One test deletes the folder itself, so a folder that is already gone must not be an error.
  rmSync(kova.path, { recursive: true, force: true });
});

// biome-ignore lint/suspicious/noExplicitAny: each response has its own type, which the tests check
type Any = any;
const post = (path: string, body: object = {}) =>
  engine.call<Any>('POST', `/api/tolva-migration${path}`, body);
const get = async (path: string) => (await engine.call<Any>('GET', path)).body;
const routines = async () =>
  (await get('/api/routines')).routines.map(({ name, enabled }: Any) => [name, enabled]);
const countBots = async () => (await get('/api/bots')).bots.length;

const preview = async (selection: object, more = {}) =>
  (await post('/preview', { source: 'openkova_local', selection, ...more }))
    .body as MigrationDocument;

/** Moves a bot like the page does: it creates the missing bot first and then moves its data. */
async function move(id: string, more = {}) {
  const document = await preview({ mode: 'single_bot', bot_id: id }, more);
  const [agent] = document.agents;
  // By this origin the import recognises a bot that has moved before, and returns its id instead
  // of adding a second one.
  const moved_from = { migration_id: document.migration_id, source_agent_id: id };
  const agents = [{ key: id, name: agent?.name, moved_from }];
  const team = { format: 'openkova.package', version: 2, package: { agents } };
  const { body: made } = await engine.call<Any>('POST', '/api/teams/import?mode=add', team);
  const target = made.bots[0].id;
  // The choices of the preview are sent back unchanged, so a card that it has disabled is not
  // saved.
  const cards = agent?.passport.cards ?? [];
  // It is returned too, so that a test can repeat exactly the same request with the same migration
  // id.
  const apply = () =>
    post('/apply', {
      migration_id: document.migration_id,
      target_bot_id: target,
      source_agent_id: id,
      passport_toggles: Object.fromEntries(cards.map((card) => [card.id, card.enabled])),
    });
  const { status, body } = await apply();
  return { status, body, target: String(target), apply };
}

/**
 * Several tests count on these numbers: two schedules, two messages and two lines of memory. The
 * soul differs from the saved one, which makes soul_drift true.
 */
const nova = {
  name: 'Nova',
  section: 'Sales',
  schedules: ['Morning mail', 'Weekly figures'],
  said: ['Which deals are open?', 'Three of them.'],
  memory: '- Anna likes short answers\n- The fair is in May',
  more: { soul: 'Sell kindly.', saved_soul: 'Sell.', skills: [{ name: 'Offers' }] },
};

it('finds the bots, and moves one with its memory, its chats and paused schedules', async () => {
  await start({ nova, atlas: {} }, { departments: ['Sales', 'Support'] });
  const { body: found } = await post('/openkova/discover');
  expect(found.departments).toEqual([{ name: 'Sales' }, { name: 'Support' }]);
  // Nova comes second here, after atlas, although it is given first.
  expect(found.bots[1]).toMatchObject({
    ...{ id: 'nova', name: 'Nova', section: 'Sales', soul_drift: true },
    ...{ threads_count: 1, routines_count: 2, skills_count: 1 },
  });

  const { body, target } = await move('nova');
  // Both counts are 2 for different reasons: the archive holds the two messages, the passport the
  // two lines of memory.
  expect(body).toMatchObject({
    archive: { added: 2, total_in_archive: 2 },
    passport_saved: 2,
    shadow_cutover: { stage: 'imported_paused', paused_routines_count: 2 },
  });
  expect((await get(`/api/bots/${target}/memory`)).text).toContain('The fair is in May');
  expect(await routines()).toEqual([
    ['Morning mail', false],
    ['Weekly figures', false],
  ]);
  // The moved messages must also be found by the search, not just be stored.
  const { results } = await get('/api/tolva-search?scope=messages&q=deals');
  expect(results).toMatchObject([{ botId: target, threadTitle: 'First' }]);
});

it('moves a long memory completely', async () => {
  // Each line becomes one card, so all 260 must arrive and no limit on the way may shorten the
  // list.
  const notes = Array.from({ length: 260 }, (_, at) => `- Customer ${at} likes tea`);
  await start({ nova: { ...nova, memory: notes.join('\n') } });
  expect((await move('nova')).body).toMatchObject({ passport_saved: 260 });
});

it('reports a chat that it cannot read, and moves the others', async () => {
  await start({ nova });
  // The JSON ends in the middle of a string and cannot be parsed.
  kova.write('bots/nova/chats/broken.json', '{"title": "Cut');
  // The file is dated a minute back, as if nobody were still writing it. A broken file with a time
  // in the future is answered with SOURCE_BUSY in the test of folders below.
  const before = new Date(Date.now() - 60_000);
  utimesSync(`${kova.path}/bots/nova/chats/broken.json`, before, before);
  expect((await move('nova')).body).toMatchObject({ unreadable_chats: 1, archive: { added: 2 } });
});

it('moving a bot again creates no duplicates and adds only what is new', async () => {
  await start({ nova });
  const before = await countBots();
  // The second move begins only after the first has ended, because the elements are awaited in
  // order.
  const [first, again] = [await move('nova'), await move('nova')];
  expect(again.target).toBe(first.target);
  // Both messages are recognised, so the total stays at 2 instead of growing to 4.
  expect(again.body.archive).toMatchObject({ added: 0, unchanged: 2, total_in_archive: 2 });
  expect(await routines()).toHaveLength(2);
  // Two moves have added one bot in all.
  expect(await countBots()).toBe(before + 1);
  // The chat now has three messages, of which the sync should add one and find two unchanged.
  kova.writeChat('nova', [...nova.said, 'And now?']);
  // A sync names the bots on both sides and needs no preview before it.
  const sync = { bot_id: first.target, source_platform: 'openkova_local', source_bot_id: 'nova' };
  const { body } = await post('/sync-incremental', sync);
  expect(body).toMatchObject({
    threads_scanned: 1,
    archive: { added: 1, unchanged: 2 },
    shadow_cutover: { stage: 'synced_delta' },
  });
  // Otherwise the next start would report an interrupted move.
  const incomplete = 'SELECT 1 FROM importedAgents WHERE isIncomplete = 1';
  expect(engine.engine.db.all(incomplete)).toEqual([]);
});

it('says after a restart that a move was interrupted', async () => {
  // So many messages keep the move busy long enough to be interrupted.
  const said = Array.from({ length: 5000 }, (_, index) => `Line ${index}`);
  await start({ nova: { ...nova, said } });
  const count = () =>
    engine.engine.db.first<{ count: number }>(
      "SELECT COUNT(*) AS count FROM messages WHERE record ->> '$.text' LIKE 'Line %'",
    )?.count ?? 0;
  // The move is not awaited yet, because the restart has to happen while it runs. Its request may
  // fail then, which is expected.
  const interrupted = move('nova').catch(() => {});
  // The restart waits until the first messages are stored; before that, there would be nothing
  // half done to report.
  await expect.poll(count, { interval: 1 }).toBeGreaterThan(0);
  engine = await engine.restart();
  await interrupted;
  // Fewer than 5000 messages prove that the move was really cut off and did not finish before the
  // restart.
  expect(count()).toBeLessThan(said.length);
  // Exactly one message with an incident is expected, so the user is told once.
  const sql = "SELECT record ->> '$.text' AS text FROM messages WHERE record ->> '$.incident' > ''";
  expect(engine.engine.db.all(sql)).toMatchObject([{ text: expect.stringContaining('from Kova') }]);
});

it('starts schedules only after confirmation, and detects whether they are paused in Kova', async () => {
  await start({ nova, atlas: { schedules: ['Leads'] } });
  const { target } = await move('nova');
  const activate = (more: object) => post('/shadow-activate', { bot_id: target, ...more });
  // None of these confirms anything: the first has no flag, the second chooses parallel running
  // without allowing it, and the third denies the pause.
  for (const silent of [{}, { mode: 'parallel_both' }, { confirmed_source_paused: false }]) {
    expect(await activate(silent)).toMatchObject({
      status: 400,
      body: { code: 'CONFIRMATION_REQUIRED' },
    });
  }
  const status = async () =>
    (await post('/openkova/cutover-status')).body.bots.map((bot: Any) => [
      bot.source_bot_id,
      bot.paused_detected,
      bot.active_routines_count,
    ]);
  // Kova as a whole is not paused, only nova is. Its two schedules therefore count as 0 active,
  // while the one of atlas still counts.
  kova.pause(false, { nova: { paused: true } });
  expect(await status()).toEqual([
    ['atlas', false, 1],
    ['nova', true, 0],
  ]);
  // The refused requests must not have started anything.
  expect((await routines()).some(([, isOn]: Any) => isOn)).toBe(false);

  const { body } = await activate({ confirmed_source_paused: true, mode: 'exclusive' });
  expect(body).toMatchObject({
    shadow_cutover: { stage: 'active_in_tolva', mode: 'exclusive' },
    activated_routines: [{ name: 'Morning mail' }, { name: 'Weekly figures' }],
    warnings: [],
  });
  expect((await routines()).every(([, isOn]: Any) => isOn)).toBe(true);

  // Schedules that are added later in Kova need their own confirmation.
  kova.writeBot('nova', { ...nova, schedules: [...nova.schedules, 'Evening note'] });
  // Only the new schedule waits, so the count is 1 and not 3, and the stage goes back from active
  // to paused.
  expect((await move('nova')).body.shadow_cutover).toMatchObject({
    stage: 'imported_paused',
    paused_routines_count: 1,
  });
  expect(await routines()).toContainEqual(['Evening note', false]);
});

const memoryOf = async (botId: string) => (await get(`/api/bots/${botId}/memory`)).text;

/**
 * The hash that was read with the text is sent back as the expected one. Only the first occurrence
 * of the line is replaced.
 */
async function changeMemory(botId: string, line: string, newLine: string): Promise<void> {
  const path = `/api/bots/${botId}/memory/file`;
  const { text, hash } = await get(`${path}?path=MEMORY.md`);
  const change = { path: 'MEMORY.md', text: text.replace(line, newLine), expectedHash: hash };
  await engine.call('PUT', path, change);
}

/**
 * The text of the line goes, but its line break stays.
 */
const deleteMemory = (botId: string, line: string) => changeMemory(botId, line, '');

/**
 * A new preview shows how each memory compares with the earlier move and whether it would be saved
 * again.
 */
const readCards = async () => {
  const [agent] = (await preview({ mode: 'single_bot', bot_id: 'nova' })).agents;
  return agent?.passport.cards.map(({ body, diff_state, enabled }) => [body, diff_state, enabled]);
};

it('moving a bot again brings no deleted memory back, and reports what it has saved', async () => {
  const key = 'sk-proj-abcdefghijklmnop1234';
  // The line with the key makes a third memory, whose text is redacted on the way. It must still
  // be recognised when the bot moves again.
  const memory = `${nova.memory}\n- The old key was ${key}`;
  await start({ nova: { ...nova, memory } });
  // The function apply is kept to send the same request a second time.
  const { target, body, apply } = await move('nova');
  expect(body.passport_saved).toBe(3);
  // The page repeats a move if the response is lost.
  expect((await apply()).body.passport_saved).toBe(3);
  await deleteMemory(target, '- The fair is in May');
  kova.write('bots/nova/memory.md', `${memory}\n- Ben is on leave`);
  // The deleted memory counts as unchanged too, because it is compared with what was moved and not
  // with the notes of today. All three known ones are disabled, and only the new one is chosen.
  expect(await readCards()).toEqual([
    ['Anna likes short answers', 'unchanged', false],
    ['The fair is in May', 'unchanged', false],
    [expect.stringContaining('The old key was'), 'unchanged', false],
    ['Ben is on leave', 'new', true],
  ]);
  // Of the four cards only the enabled one is saved.
  expect((await move('nova')).body.passport_saved).toBe(1);
  expect(await memoryOf(target)).toContain('Ben is on leave');
  expect(await memoryOf(target)).not.toContain('The fair');
});

it('moving a bot again leaves alone what the user has written since', async () => {
  // The heading and its item arrive as the single line "- Allergies: Nuts", which the user then
  // shortens.
  await start({ nova: { ...nova, memory: 'Allergies:\n- Nuts' } });
  const { target } = await move('nova');
  await changeMemory(target, '- Allergies: Nuts', '- Nuts');
  await move('nova');
  // The pattern matches a whole line, so the longer text would not pass if it had replaced the
  // user's.
  expect(await memoryOf(target)).toMatch(/^- Nuts$/m);
});

/** Earlier versions did not note which links they had added. */
const removeNotes = () =>
  engine.engine.db.run(
    "UPDATE movedBots SET record = json_remove(record, '$.lastMove', '$.links')",
  );

it('adds each link between bots to the team memory once', async () => {
  const delegations = [{ from: 'nova', to: 'atlas', label: 'New leads' }];
  await start({ nova, atlas: { name: 'Atlas' } }, { delegations });
  const names = async () => (await get('/api/team-memory')).entries.map(({ name }: Any) => name);
  // The link needs both bots here, so it appears only with the move of the second.
  await move('nova');
  const { target } = await move('atlas');
  const [entry] = (await get('/api/team-memory')).entries;
  expect(entry.name).toBe('Nova → Atlas');
  // The entry is deleted as a user would do it, with the revision that was read.
  const deletion = { status: 'deleted', expectedRevision: entry.revision };
  await engine.call('PATCH', `/api/team-memory/${entry.id}`, deletion);
  // The new name would change the text of the entry, so a link has to be recognised by the ids in
  // Kova and not by names.
  await engine.call('PATCH', `/api/bots/${target}`, { name: 'Atlas II' });
  // The first round relies on the noted links. In the second both bots lack these notes, and
  // importLinks then takes the link as one that was added earlier.
  for (const isFromEarlierVersion of [false, true]) {
    if (isFromEarlierVersion) removeNotes();
    for (const id of ['nova', 'atlas']) await move(id);
    expect(await names()).toEqual([]);
  }
  // The opposite direction is a link of its own: "atlas → nova" is not the same as "nova → atlas".
  const more = [...delegations, { from: 'atlas', to: 'nova', label: 'Offers' }];
  // The file is written anew, so it has to contain the old link as well.
  kova.write('kova.json', { format: 'kova.folder/v1', account: 'anna', delegations: more });
  await move('nova');
  // The new link comes with the current name of the bot, and the deleted one stays away.
  expect(await names()).toEqual(['Atlas II → Nova']);
});

it('recognises routines without a key, wherever they stand', async () => {
  await start({ nova });
  // The routines have no ids, so name, prompt and schedule are all that can tell them apart.
  const write = (names: string[]) => {
    const list = names.map((name) => ({ name, prompt: name, schedule_cron: '0 9 * * *' }));
    kova.write('bots/nova/bot.json', { name: 'Nova', routines: list });
  };
  const names = async () => (await routines()).map(([name]: Any) => name).sort();
  write(['A', 'B']);
  await move('nova');
  // C stands first and moves A and B one place down. Recognising them by position would mix them
  // up.
  write(['C', 'A', 'B']);
  await move('nova');
  expect(await names()).toEqual(['A', 'B', 'C']);
});

it('returns archived bots only if the user has chosen them or no other', async () => {
  await start({ nova, atlas: {} });
  const { target } = await move('nova');
  const isArchived = async () =>
    (await get('/api/bots')).bots.find(({ id }: Any) => id === target).hidden;
  const moveAgain = async (selection: object) => {
    // The bot is archived anew before each attempt, so the result of one does not carry over to
    // the next.
    await engine.call('PATCH', `/api/bots/${target}`, { hidden: true });
    const { migration_id } = await preview(selection);
    const sent = { migration_id, target_bot_id: target, source_agent_id: 'nova' };
    // Without toggles no memory is chosen here; the test only looks at whether the bot returns.
    await post('/apply', { ...sent, passport_toggles: {} });
    return isArchived();
  };
  // With all bots selected, nobody has asked for this one in particular, so it stays archived.
  expect(await moveAgain({ mode: 'all' })).toBe(true);
  // Nova is the only bot in Sales, so the selection contains no other.
  expect(await moveAgain({ mode: 'department', section: 'Sales' })).toBe(false);
  // Atlas is selected too, but here the user has named nova.
  expect(await moveAgain({ mode: 'selected_bots', bot_ids: ['nova', 'atlas'] })).toBe(false);
});

it('remembers the folder from which a bot was moved', async () => {
  await start({ nova });
  await engine.remove();
  // The new engine is started without a Kova folder, so the first discovery finds none.
  engine = await TestEngine.start();
  expect((await post('/openkova/discover')).body.code).toBe('SOURCE_NOT_FOUND');
  // The spaces around the path must not matter.
  await move('nova', { source_dir: ` ${kova.path} ` });
  // This request names no folder, so the engine must have kept the one from the move.
  expect((await post('/openkova/discover')).body.bots).toMatchObject([{ id: 'nova' }]);
});

it('names linked bots that were not moved, and saves the link once they are', async () => {
  const delegations = [{ from: 'nova', to: 'atlas', label: 'New leads' }];
  await start({ nova, atlas: { name: 'Atlas' } }, { delegations });
  // Atlas exists in Kova but not here, so the preview lists the link as unresolved and gives the
  // name of the bot.
  const { team_graph } = await preview({ mode: 'single_bot', bot_id: 'nova' });
  expect(team_graph).toMatchObject({
    unresolved_links: [{ missing_source_id: 'atlas', note: 'Atlas' }],
  });
  await move('nova');
  const team = async () => JSON.stringify(await get('/api/team-memory'));
  // The move of nova alone must not save a link to a bot that is not here.
  expect(await team()).not.toContain('Nova → Atlas');
  await move('atlas');
  expect(await team()).toContain('Nova → Atlas');
});

it('moves the team memory and the daily logs only if they are selected', async () => {
  // Without a memory of its own, nova has no cards, so the one that appears below comes from the
  // team memory.
  await start({ nova: { ...nova, memory: '' } });
  kova.write('memory.md', '- We close at six');
  kova.write('bots/nova/days/2026-03-01.md', 'Called the bakery.');
  const whole = { include_team_memory: true, include_daily_logs: true };
  const cards = async (more: object) =>
    (await preview({ mode: 'all' }, more)).agents[0]?.passport.cards.length;
  // The daily log adds no card, or the second number would be 2.
  expect([await cards({}), await cards(whole)]).toEqual([0, 1]);
  expect((await move('nova')).body.archive.added).toBe(2);
  // The two messages are already here, so the one that is added is the daily log.
  expect((await move('nova', whole)).body.archive.added).toBe(1);
  // The log can be found like a message, and it is there once.
  expect((await get('/api/tolva-search?scope=messages&q=bakery')).results).toHaveLength(1);
});

it('removes secrets from chats and memory', async () => {
  const key = 'sk-proj-abcdefghijklmnop1234';
  // The same key stands in a message and in a memory, which take different ways into the engine.
  await start({ nova: { ...nova, said: [`The key is ${key}`], memory: `- Use ${key}` } });
  // The preview must already be redacted, because it is sent to the page before anything is saved.
  expect(JSON.stringify(await preview({ mode: 'all' }))).not.toContain(key);
  const { target } = await move('nova');
  expect((await get(`/api/bots/${target}/memory`)).text).toContain('[REDACTED_SECRET:api_key]');
  // The stored records are read directly, so a key in a field that no route returns would be
  // noticed too.
  const stored = engine.engine.db.all<{ record: string }>('SELECT record FROM messages');
  expect(JSON.stringify(stored)).not.toContain(key);
});

it('reads only folders of Kova, and follows no symbolic link out of them', async () => {
  await start({ nova });
  // This folder lies within the data folder of the engine itself.
  mkdirSync(join(engine.folder, 'inside'));
  const other = new KovaFolder({ nova });
  rmSync(join(other.path, 'bots', 'nova', 'bot.json'));
  // The link leads to a file that exists and can be read, so the refusal can only be due to its
  // place outside the folder.
  symlinkSync(join(kova.path, 'kova.json'), join(other.path, 'bots', 'nova', 'bot.json'));
  const damaged = new KovaFolder({});
  damaged.write('bots/nova/bot.json', '{"name": "No');
  // With a time in the future the broken file looks as if it were still being written, so the
  // answer is SOURCE_BUSY.
  const soon = new Date(Date.now() + 60_000);
  utimesSync(join(damaged.path, 'bots/nova/bot.json'), soon, soon);
  try {
    const codes = async (path: string) => (await post(path, {})).body.code;
    // The regular folder gives no error code, which shows that the codes below come from the
    // folders and not from the request.
    expect(await codes('/openkova/discover')).toBeUndefined();
    for (const [source_dir, code] of [
      [join(kova.path, 'bots'), 'SOURCE_NOT_FOUND'],
      ['relative/folder', 'SOURCE_NOT_FOUND'],
      [join(engine.folder, 'inside'), 'SAME_DATA_DIR'],
      ['/etc', 'BLACKLISTED_PATH'],
      [join(homedir(), '.ssh', 'kova'), 'BLACKLISTED_PATH'],
      [other.path, 'SYMLINK_ESCAPE'],
      [damaged.path, 'SOURCE_BUSY'],
    ]) {
      const { body } = await post('/openkova/discover', { source_dir });
      // The folder is part of both sides, so a failure shows which one it was.
      expect([source_dir, body.code]).toEqual([source_dir, code]);
    }
  } finally {
    // These two are unknown to afterEach, so they are removed here even if a check fails.
    for (const { path } of [other, damaged]) rmSync(path, { recursive: true });
  }
});

it('answers invalid and outdated requests with their error codes', async () => {
  await start({ nova });
  // The main bot was not moved from Kova, so it has no state that could be synced or activated.
  const { id } = await engine.mainBot();
  const { migration_id } = await preview({ mode: 'all' });
  const apply = { target_bot_id: id, source_agent_id: 'nova', passport_toggles: {} };
  const invalidRequests: [string, object, string][] = [
    [
      '/preview',
      { source: 'openkova_local', selection: { mode: 'single_bot', bot_id: 'x' } },
      'INVALID_SELECTION',
    ],
    ['/apply', { ...apply, migration_id: 'mig_00' }, 'INVALID_SELECTION'],
    ['/apply', { ...apply, migration_id, source_agent_id: '../nova' }, 'INVALID_SELECTION'],
    ['/sync-incremental', { bot_id: id }, 'SHADOW_STATE_MISSING'],
    ['/shadow-activate', { bot_id: id, confirmed_source_paused: true }, 'SHADOW_STATE_MISSING'],
  ];
  for (const [path, body, code] of invalidRequests) {
    expect([path, (await post(path, body)).body.code]).toEqual([path, code]);
  }
  // The folder disappears after it was used. Discovery then fails and says where it looked, while
  // the cutover status still answers and only reports the folder as unavailable.
  rmSync(kova.path, { recursive: true });
  expect((await post('/openkova/discover')).body).toMatchObject({
    code: 'SOURCE_NOT_FOUND',
    looked_in: [kova.path],
  });
  expect((await post('/openkova/cutover-status')).body.source_dir_available).toBe(false);
});

it('refuses every account except the owner of this computer', async () => {
  await start({ nova });
  const accountId = findOrCreateAccount(engine.engine, 'ada@example.test');
  // The session has the admin scope, so the refusal depends on the account and not on missing
  // scopes.
  const wanted = { accountId, scopes: ['admin', 'client'], label: 'Device', agent: '' };
  const headers = { authorization: `Bearer ${openSession(engine.engine, wanted).token}` };
  const body = { source: 'openkova_local', selection: { mode: 'all' } };
  const path = '/api/tolva-migration/preview';
  expect((await engine.call('POST', path, body, headers)).status).toBe(403);
});

/**
 * The last test of this vault content searches for the word in the middle, so a changed password
 * must keep it.
 */
const password = 'correct horse 4711';
/**
 * The four differ in who may use them: a bot that is moved, one that is not, a member, and all
 * bots.
 */
const items = {
  shop: { id: 'l1', site: 'shop.example', username: 'anna', bots: ['nova'], value: { password } },
  bank: { id: 'l2', site: 'bank.example', username: 'anna', bots: ['atlas'], value: { password } },
  own: { id: 'l3', site: 'mail.example', bots: [], member: 'ben', value: { password } },
  key: { id: 's1', name: 'CRM', bots: 'all' as const, value: password },
};

/** Returns the content of all files that the engine has written. */
const readWrittenFiles = ({ folder }: TestEngine): string =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(folder, name))
    .filter((path) => statSync(path).isFile())
    .map((path) => readFileSync(path, 'latin1'))
    .join('');

it('moves passwords from vault to vault without exposing them', async () => {
  // The spies record what is logged, so that the output can be searched for passwords at the end.
  const consoleSpies = (['log', 'info', 'warn', 'error'] as const).map((name) =>
    vi.spyOn(console, name),
  );
  await start({ nova, atlas: {} });
  const { target } = await move('nova');
  kova.fillVault([items.shop, items.bank, items.own], [items.key]);
  const { body: seen } = await post('/vault/discover');
  // The login of the member is counted as skipped and not in the total, which is therefore 2. Only
  // one login is needed, because atlas has not moved.
  expect(seen).toMatchObject({
    ok: true,
    vault_found: true,
    summary: {
      total_logins: 2,
      needed_logins: 1,
      needed_secrets: 1,
      skipped_member_secrets_count: 1,
    },
    logins: [
      { id: 'l1', username: 'anna', mapped_tolva_bots: [target], conflict_status: 'new' },
      { id: 'l2', mapped_tolva_bots: [], unmapped_source_bots_count: 1 },
    ],
    secrets: [{ name: 'CRM', mapped_tolva_bots: 'all', needed_by_migrated_bots: true }],
  });
  expect(seen.preview_token.length).toBeLessThanOrEqual(256);
  const transfer = (more = {}) =>
    post('/vault/transfer', {
      preview_token: seen.preview_token,
      confirmed_blind_transfer: true,
      login_ids: ['l1', 'l2', 'gone'],
      secret_ids: ['s1'],
      merge_bot_grants: true,
      ...more,
    });
  const { body: done } = await transfer();
  // The login of atlas is moved although no bot here may use it yet, and it is counted as
  // unmapped. The id "gone" exists nowhere in Kova and counts as missing.
  expect(done).toMatchObject({
    transferred: { logins: 2, secrets: 1 },
    skipped: { unmapped_bots: 1, missing_in_source_count: 1 },
  });
  const vault = await get('/api/vault');
  expect(vault.logins).toMatchObject([
    { name: 'bank.example', bots: [] },
    { name: 'shop.example', bots: [target] },
  ]);
  const sealedPassword = engine.engine.db.first<{ sealed: string }>(
    "SELECT sealed FROM secrets WHERE name = 'CRM'",
  );
  // Decrypting the stored value shows that the password itself has arrived, which no response may
  // reveal.
  expect(engine.engine.vault.decrypt(sealedPassword?.sealed ?? '')).toBe(password);

  // The same token works again, and all three items are recognised as equal.
  expect((await transfer()).body).toMatchObject({
    transferred: { logins: 0, secrets: 0 },
    skipped: { newer_or_equal: 3 },
  });
  // If a password was changed in Kova, it only replaces the one in Tolva after a confirmation.
  const value = { password: 'new horse 4712' };
  // The changed password is dated a minute ahead, so it is newer than the stored one.
  kova.fillVault([{ ...items.shop, value, updated_at: Date.now() + 60_000 }]);
  const one = { login_ids: ['l1'], secret_ids: [] };
  // The item is selected, but it is not among those to overwrite, so it is left alone and counted.
  expect((await transfer(one)).body.skipped.conflict_not_confirmed).toBe(1);
  expect((await transfer({ ...one, overwrite_ids: ['l1'] })).body.transferred.logins).toBe(1);

  const words = [seen, done, vault, consoleSpies.map(({ mock }) => mock.calls)];
  // The word occurs in the old and in the new password, so one pattern finds both, in responses,
  // logs and files.
  for (const text of [JSON.stringify(words), readWrittenFiles(engine)])
    expect(text).not.toMatch(/ horse /);
});

/** Moves the passwords like the page does, with the items that it selects by default. */
async function movePasswords(selectsAll = false) {
  const { body: seen } = await post('/vault/discover');
  // By default, needed items are taken that are new or older here. The pattern /new$/ does not
  // match "same_newer_in_target", because that does not end with "new".
  const select = (list: Any[]) =>
    list.filter(
      (one) =>
        selectsAll || (one.needed_by_migrated_bots && /new$|older/.test(one.conflict_status)),
    );
  const [logins, secrets] = [select(seen.logins), select(seen.secrets)];
  const idsOf = (list: Any[]) => list.map(({ id }) => id);
  const { body } = await post('/vault/transfer', {
    preview_token: seen.preview_token,
    confirmed_blind_transfer: true,
    merge_bot_grants: true,
    login_ids: idsOf(logins),
    secret_ids: idsOf(secrets),
    overwrite_ids: idsOf(
      [...logins, ...secrets].filter((one) => one.conflict_status === 'same_older_in_target'),
    ),
  });
  return body;
}

const readPasswords = () =>
  engine.engine.db
    .all<{ sealed: string }>("SELECT sealed FROM secrets WHERE kind = 'login'")
    .map(({ sealed }) => JSON.parse(engine.engine.vault.decrypt(sealed)).password);

it('keeps the newest of several passwords for the same login', async () => {
  await start({ nova, atlas: {} });
  const [first, second] = [await move('nova'), await move('atlas')];
  // The two passwords are one millisecond apart, which must be enough to order them. They have
  // different ids but the same site and user, so they count as the same login.
  const at = Date.UTC(2026, 2, 1);
  const older = { ...items.shop, updated_at: at, value: { password: 'older' } };
  const newer = { ...older, id: 'l9', updated_at: at + 1, value: { password: 'newer' } };
  kova.fillVault([older]);
  await movePasswords();
  expect(readPasswords()).toEqual(['older']);
  // The stored one is older than this, although it was moved later.
  kova.fillVault([older, newer]);
  expect(await movePasswords()).toMatchObject({ transferred: { logins: 1 } });
  expect(readPasswords()).toEqual(['newer']);

  const { logins } = await get('/api/vault');
  // With the login deleted, both passwords from Kova meet an empty place in a single transfer.
  await engine.call('DELETE', `/api/logins/${logins[0].id}`);
  kova.fillVault([older, { ...newer, bots: ['atlas'] }]);
  // Only the newer one is stored. The older one is skipped, but its bot is not lost.
  expect(await movePasswords(true)).toMatchObject({
    transferred: { logins: 1 },
    grants_merged: { logins: 0 },
    skipped: { newer_or_equal: 1, unmapped_bots: 0 },
  });
  expect(readPasswords()).toEqual(['newer']);
  const [{ bots }] = (await get('/api/vault')).logins;
  // Nova comes from the older item and atlas from the newer one, so the login ends with both.
  expect(bots.sort()).toEqual([first.target, second.target].sort());
});

it('brings neither deleted passwords back nor access that was withdrawn', async () => {
  await start({ nova, atlas: {} });
  const [first, second] = [await move('nova'), await move('atlas')];
  const bank = { ...items.bank, bots: 'all' as const };
  kova.fillVault([items.shop, bank]);
  await movePasswords();
  const readLogins = async () => (await get('/api/vault')).logins;
  // The logins are sorted by name, so bank.example comes before shop.example.
  const [bankHere, shopHere] = await readLogins();
  await engine.call('DELETE', `/api/logins/${shopHere.id}`);
  // Nova loses its access here, although Kova still allows all bots.
  const change = { bots: [second.target], exactHost: false };
  await engine.call('PATCH', `/api/logins/${bankHere.id}`, change);
  const changed = { updated_at: Date.now() + 60_000, value: { password: 'changed' } };
  kova.fillVault([items.shop, { ...bank, ...changed }]);
  // Only the changed login is moved: the deleted one is not selected by default.
  expect(await movePasswords()).toMatchObject({ transferred: { logins: 1 } });
  expect(readPasswords()).toEqual(['changed']);
  // The new password arrives, but the access stays as the user has set it, even though the request
  // asks to merge it.
  expect(await readLogins()).toMatchObject([{ name: 'bank.example', ...change }]);
  // A deleted one returns if the user selects it.
  expect(await movePasswords(true)).toMatchObject({ transferred: { logins: 1 } });
  expect((await readLogins())[1]).toMatchObject({ name: 'shop.example', bots: [first.target] });
});

it('explains why a vault cannot be moved, without revealing its contents', async () => {
  await start({ nova });
  const discoverPasswords = async () => (await post('/vault/discover')).body;
  expect((await discoverPasswords()).vault_found).toBe(false);
  const key = readFileSync(join(engine.folder, 'key'));
  // The vault is encrypted with the engine's own key here, which has an error code of its own.
  kova.fillVault([items.shop], [], key);
  expect((await discoverPasswords()).code).toBe('SAME_VAULT_KEY');
  kova.fillVault([items.shop]);
  const { preview_token } = await discoverPasswords();
  const transfer = (more: object) =>
    post('/vault/transfer', { preview_token, login_ids: ['l1'], secret_ids: [], ...more });
  // The token is valid, so the refusal is due to the confirmation alone.
  expect((await transfer({})).body.code).toBe('CONFIRMATION_REQUIRED');
  const yes = { confirmed_blind_transfer: true };
  expect((await transfer({ ...yes, preview_token: '00' })).body.code).toBe('INVALID_PREVIEW_TOKEN');
  // The clock moves on by one hour, after which a token that was valid before is refused.
  await engine.call('POST', '/__control', { do: 'advance', ms: 3_600_000 });
  expect((await transfer(yes)).body.code).toBe('INVALID_PREVIEW_TOKEN');
  // This key has 32 characters but is not the one that encrypted the vault, so it is reported
  // differently from a key that is absent.
  kova.write('vault/key', 'x'.repeat(32));
  expect((await discoverPasswords()).code).toBe('SOURCE_VAULT_UNREADABLE');
  rmSync(join(kova.path, 'vault', 'key'));
  expect((await discoverPasswords()).code).toBe('SOURCE_KEY_MISSING');
});

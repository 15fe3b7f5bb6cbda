/*
 * Tests the showcase from outside, through the HTTP routes of a test engine: demos, built-in bots,
 * published bots, requests for access and the move of a demo into an account. The engine is held
 * in the shared variable `tolva`; a test that needs other settings removes it and puts its own
 * there, so `afterEach` removes whichever is current. `Visitor` plays people without an account,
 * told apart by address and cookie, while `Guest` plays people who have one. Where days have to
 * pass, a test moves the engine's clock instead of waiting. The last test needs no engine and
 * checks one migration on a database in memory.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Database } from '../base/database/database';
import { migrate } from '../base/database/migrate';
import { migrations } from '../base/database/migrations';
import { TestModel } from '../integrations/models/testModel';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';

type Json = Record<string, unknown>;

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start({ needsSignIn: true });
  // Keeps a test from running across midnight, when a limit that is counted per day would start
  // anew. Tests that start an engine of their own repeat this call.
  tolva.awayFromMidnight('UTC');
});
afterEach(() => tolva.remove());

interface Listed extends Json {
  listing_id: string;
  slug: string;
}

/**
 * Reads `tolva` at each call, so it also works after a test has replaced or restarted the engine.
 */
const list = async (query = '') =>
  (await tolva.call<{ items: Listed[] }>('GET', `/api/marketplace/listings?${query}`)).body.items;

/**
 * The id names the conversation, and the token gives the right to move it into an account. The
 * test of claims shows that the id with a guessed token is refused.
 */
interface Session extends Json {
  demo_session_id: string;
  claim_token: string;
  turns_used: number;
  messages: { role: string; text: string }[];
}

/** A visitor without an account, with a browser of their own. */
class Visitor {
  /**
   * Kept between requests, so that to the engine one object is one browser with its cookie.
   */
  private headers: Record<string, string> = {};

  /**
   * The engine counts visitors per network by this address. Tests that are not about that limit
   * give each visitor a different one.
   */
  constructor(address: string) {
    this.headers['x-forwarded-for'] = address;
  }

  async open(listingId: string) {
    const body = { listing_id: listingId, ref_creator_id: null };
    const answer = await tolva.call<Session>('POST', '/api/demo/sessions', body, this.headers);
    // Only the part before the first semicolon goes back to the server, as from a browser:
    // `id=abc; Path=/` becomes `id=abc`. An answer without a cookie leaves the earlier one in
    // place.
    const cookie = answer.headers.get('set-cookie')?.split(';')[0];
    if (cookie) this.headers.cookie = cookie;
    return answer;
  }

  /**
   * The random default makes each call a new message. A test that repeats a message passes the
   * same `request_id` again.
   */
  async say({ demo_session_id }: Session, message: string, request_id = `dreq_${Math.random()}`) {
    const body = { demo_session_id, request_id, message };
    const answer = await tolva.call<string>('POST', '/api/demo/turn', body, this.headers);
    // A refusal has no events to read, so callers get the status with an empty text.
    if (answer.status !== 200) return { status: answer.status, text: '', events: [] };
    // Blank lines separate the events of the stream. The lines `event: done` and `data:
    // {"turns_left":2}` become one object with the name `done` and the parsed data. Blocks without
    // a data line are dropped.
    const events = answer.body.split('\n\n').flatMap((lines) => {
      const [, name = ''] = /^event: (.*)$/m.exec(lines) ?? [];
      const [, data] = /^data: (.*)$/m.exec(lines) ?? [];
      return data ? [{ name, data: JSON.parse(data) as Json }] : [];
    });
    // The answer arrives in pieces; only the `delta` events carry its text.
    const text = events.flatMap(({ name, data }) => (name === 'delta' ? data.text : [])).join('');
    return { status: 200, text, events };
  }
}

test('lists showcase bots in both languages, and each one answers a visitor', async () => {
  const bots = await list('lang=en');
  expect(bots.map(({ slug }) => slug)).toContain('tolvaagent');
  expect((await list('q=review+a+contract'))[0]?.slug).toBe('contract-nda-reviewer');
  // Any Cyrillic letter will do, so the test does not depend on the wording of the title.
  expect((await list('lang=ru'))[0]?.title).toMatch(/[а-я]/);
  for (const [index, { listing_id }] of bots.entries()) {
    // A separate address for each bot, because a single network may open only a few demos and the
    // loop would run into that limit.
    const visitor = new Visitor(`192.0.2.${index}`);
    const { body } = await visitor.open(listing_id);
    const { text, events } = await visitor.say(body, 'hello');
    expect(text).toMatch(/^Hello!/);
    // The stream must end with `done`, and one of the three free messages is used, so two are
    // left.
    expect(events.at(-1)).toEqual({ name: 'done', data: { turns_left: 2, max_turns: 3 } });
  }
});

test.each([
  [false, /^Hello!/, 0],
  [true, /^From the model/, 1],
])(
  'demos of the built-in showcase bots use the owner’s model only if this is enabled: %s',
  async (paysForDemos, text, count) => {
    // `beforeEach` has started an engine without this setting already. It is removed before
    // another one takes its place in `tolva`.
    await tolva.remove();
    const model = await TestModel.start();
    tolva = await TestEngine.start({ paysForDemos });
    tolva.awayFromMidnight('UTC');
    await tolva.connectModel(model, 'large');
    // This text tells the answers apart: the practice script starts with “Hello!”, the connected
    // model with “From the model”.
    model.replies = [{ text: 'From the model.' }];
    const visitor = new Visitor('192.0.2.1');
    const [bot] = await list();
    expect(
      (await visitor.say((await visitor.open(bot?.listing_id ?? '')).body, 'hello')).text,
    ).toMatch(text);
    // The text alone would not reveal a request whose answer was thrown away, so the calls to the
    // model are counted as well.
    expect(model.requests).toHaveLength(count);
    await model.stop();
  },
);

test('the owner’s model, which pays for demos, answers for no bot that somebody else has made', async () => {
  await tolva.remove();
  const model = await TestModel.start();
  tolva = await TestEngine.start({ paysForDemos: true });
  tolva.awayFromMidnight('UTC');
  await tolva.connectModel(model, 'large');

  const ada = new Guest(tolva, 'ada@example.test');
  const [bot, other] = await ada.bots();
  // Names the owner's model as the choice of a guest. The test tries it as the setting of a bot,
  // as the setting of a single conversation, and through a demo of the listed bot.
  const hosted = { instanceId: 'host', model: 'host' };
  const ask = async (one = bot) => {
    const sending = { text: 'hello', threadId: one?.threadId, sendId: `${Math.random()}` };
    await ada.call('POST', `/api/bots/${one?.id}/messages`, sending);
    // Waits until the turn has ended. Otherwise the check at the end could run before a request
    // reached the model.
    await tolva.engine.turns.get(String(one?.threadId))?.done;
  };
  await ada.call('PATCH', `/api/bots/${bot?.id}`, { modelSelection: hosted });
  await ask();
  const chat = `/api/bots/${other?.id}/tasks/${other?.threadId}`;
  await ada.call('PATCH', chat, { modelSelection: hosted });
  await ask(other);
  const entry = { source_bot_id: bot?.id, title: 'Garden Helper', tagline: 'Knows every plant' };
  await ada.call('POST', '/api/marketplace/listings', entry);
  const listing = (await list()).find(({ title }) => title === 'Garden Helper');
  const visitor = new Visitor('192.0.2.1');
  const { body: demo } = await visitor.open(listing?.listing_id ?? '');
  expect((await visitor.say(demo, 'hello')).text).toMatch(/^Hello!/);
  // One check covers all three attempts, because the model has been recording since the start of
  // the test.
  expect(model.requests).toEqual([]);
  await model.stop();
});

test('a repeated demo message returns the same answer and counts only once', async () => {
  const [bot] = await list();
  const visitor = new Visitor('192.0.2.77');
  const { body: demo } = await visitor.open(bot?.listing_id ?? '');
  // The two calls overlap, so the second arrives while the first may still be in progress. The
  // third call below repeats the message after the answer is complete.
  const both = await Promise.all([
    visitor.say(demo, 'table', 'dreq_1'),
    visitor.say(demo, 'table', 'dreq_1'),
  ]);
  const all = [...both, await visitor.say(demo, 'table', 'dreq_1')];
  expect(all[0]?.text).toContain('|');
  for (const { text, events } of all) {
    expect(text).toBe(all[0]?.text);
    // Three calls with one id have used one message: two of three are left each time.
    expect(events.at(-1)).toEqual({ name: 'done', data: { turns_left: 2, max_turns: 3 } });
  }
  // A demo cannot show images, so the bot says so instead of announcing one.
  expect((await visitor.say(demo, 'image')).text).toMatch(/^I can only show text here/);
});

test('a visitor who reloads the page gets the answer that is still being written', async () => {
  const [bot] = await list();
  const visitor = new Visitor('192.0.2.78');
  const { body: demo } = await visitor.open(bot?.listing_id ?? '');
  // Not awaited, because the page has to be reloaded while this answer is still being written.
  const first = visitor.say(demo, 'slow', 'dreq_slow');
  // Without this wait the page could be opened before the turn has started, and there would be no
  // running request to find.
  await vi.waitUntil(() => tolva.engine.turns.list().length > 0);
  // The same visitor sends the same cookie and so gets the same conversation back.
  const again = (await visitor.open(bot?.listing_id ?? '')).body;
  expect(again).toMatchObject({
    messages: [{ role: 'user', text: 'slow' }],
    running_request_id: 'dreq_slow',
  });
  // Sending the message again with the id of the running request joins that answer. The count
  // below shows that no second message was used up.
  const answer = await visitor.say(again, 'slow', String(again.running_request_id));
  expect(answer.text).toBe((await first).text);
  expect(answer.events.at(-1)).toEqual({ name: 'done', data: { turns_left: 2, max_turns: 3 } });
  // Once the answer is complete, the page must not go on waiting for it.
  expect((await visitor.open(bot?.listing_id ?? '')).body).not.toHaveProperty('running_request_id');
});

test('limits the free messages of a demo per visitor, and the visitors per network', async () => {
  const bots = await list();
  const visitor = new Visitor('2001:db8:1:2::1');
  const listing = bots[0]?.listing_id ?? '';
  const { body: demo } = await visitor.open(listing);
  for (const text of ['one', 'two', 'three']) await visitor.say(demo, text);
  // Three messages are free, so the fourth is refused with 429.
  expect((await visitor.say(demo, 'four')).status).toBe(429);
  // A returning visitor sees the earlier messages.
  const again = (await visitor.open(listing)).body;
  expect(again.turns_used).toBe(3);
  expect(again.messages.filter(({ role }) => role === 'user').map(({ text }) => text)).toEqual([
    'one',
    'two',
    'three',
  ]);
  // These addresses share their first four groups with the visitor above and count as one network,
  // even `2001:db8:1:2:3::4`, which differs in the fifth.
  const others = [new Visitor('2001:db8:1:2::2'), new Visitor('2001:db8:1:2:3::4')];
  const codes = [];
  for (const other of [...others, new Visitor('2001:db8:1:2::5')]) {
    codes.push((await other.open(listing)).body.code);
  }
  // The first visitor has taken one of three places. Two more get in without an error code, and
  // the next is refused.
  expect(codes).toEqual([undefined, undefined, 'ERR_DEMO_IP_LIMIT']);
  // The fourth group differs here, so this is another network with places of its own.
  expect((await new Visitor('2001:db8:1:3::1').open(listing)).status).toBe(200);
});

test('opening a demo deletes old ones with their messages', async () => {
  const [{ listing_id } = { listing_id: '' }] = await list();
  const openFrom = async (address: string) => {
    const visitor = new Visitor(address);
    const { body: demo } = await visitor.open(listing_id);
    await visitor.say(demo, 'hello');
    return demo.demo_session_id;
  };
  const old = [await openFrom('192.0.2.1'), await openFrom('192.0.2.2')];
  // Counts the rows that the given demos have in each table. The id of a demo is also the id of
  // the account that holds its conversation, so `accounts` is searched by `id` and the others by
  // `accountId`. `json_each` lets one parameter carry the whole list.
  const count = (ids: string[]) =>
    ['accounts', 'messages', 'turns'].map((table) => {
      const column = table === 'accounts' ? 'id' : 'accountId';
      const sql = `SELECT 1 FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?))`;
      return tolva.engine.db.all(sql, JSON.stringify(ids)).length;
    });
  // Makes sure that there is something to delete; without it, the zeros below would prove nothing.
  expect(count(old)).not.toContain(0);
  tolva.engine.clock.advance(3 * 24 * 3600_000);
  const latest = await openFrom('192.0.2.3');
  // Polls because the deletion need not be finished when the demo has been opened.
  await expect.poll(() => count(old)).toEqual([0, 0, 0]);
  // The demo whose opening set off the deletion must keep its own rows.
  expect(count([latest])).not.toContain(0);
});

test('a demo conversation moves into a new account once, and the bot continues there', async () => {
  const [{ listing_id } = { listing_id: '' }] = await list();
  const visitor = new Visitor('192.0.2.1');
  const { body: demo } = await visitor.open(listing_id);
  await visitor.say(demo, 'hello');
  const ada = new Guest(tolva, 'ada@example.test');
  const claim = { demo_session_id: demo.demo_session_id, claim_token: demo.claim_token };
  // The right id with a wrong token must not give the conversation away.
  const wrong = { ...claim, claim_token: 'guessed' };
  expect((await ada.call('POST', '/api/demo/claim', wrong)).status).toBe(403);
  const before = (await ada.bots()).length;
  // The repeated claim reports the same two messages, the question and its answer, but adds no
  // second bot, as the count below shows.
  for (const _ of ['first', 'again']) {
    const { body } = await ada.call('POST', '/api/demo/claim', claim);
    expect(body.imported_messages).toBe(2);
  }
  const bots = await ada.bots();
  expect(bots).toHaveLength(before + 1);
  const bot = bots.at(-1);
  const path = `/api/threads/${bot?.threadId}/messages`;
  const { body } = await ada.call<{ messages: Json[] }>('GET', path);
  expect(body.messages.map(({ role }) => role)).toEqual(['user', 'bot']);
  const sending = { text: 'thanks', threadId: bot?.threadId, sendId: 'one' };
  expect((await ada.call('POST', `/api/bots/${bot?.id}/messages`, sending)).status).toBe(200);
  // Bob has the right token, but the conversation belongs to Ada's account by now, so he gets 409
  // instead of 403.
  const bob = new Guest(tolva, 'bob@example.test');
  expect((await bob.call('POST', '/api/demo/claim', claim)).status).toBe(409);
});

test('each built-in showcase bot is added to an account once, with its own instructions', async () => {
  const ada = new Guest(tolva, 'ada@example.test');
  const before = (await ada.bots()).length;
  const listings = await list();
  const ask = async ({ listing_id }: Listed) =>
    String((await ada.call('POST', '/api/access-requests', { listing_id })).body.bot_id);
  // All bots are requested at once, and then again. Equal ids in the second round show that an
  // existing copy is returned instead of a new one.
  const ids = await Promise.all(listings.map(ask));
  expect(await Promise.all(listings.map(ask))).toEqual(ids);
  const added = (await ada.bots()).slice(before);
  expect(added.map(({ id }) => id)).toEqual(ids);
  const instructions = await Promise.all(
    ids.map(async (id) =>
      String((await ada.call('GET', `/api/bots/${id}/instructions`)).body.text),
    ),
  );
  // A copy is recognised by its instructions, so two built-in bots with the same ones would end up
  // as a single bot. The set would then be smaller than the list.
  expect(new Set(instructions).size).toBe(listings.length);
  for (const text of instructions) expect(text).toMatch(/^You /);
  for (const bot of added) {
    // The copy answers on the practice model and has no `shared`, because it belongs to the person
    // and is not a loan.
    expect(bot).toMatchObject({ modelSelection: { instanceId: 'practice' } });
    expect(bot).not.toHaveProperty('shared');
  }
});

test('a bot published in the showcase is lent for a limited time after its owner approves', async () => {
  const [ada, bob] = [new Guest(tolva, 'ada@example.test'), new Guest(tolva, 'bob@example.test')];
  const [bot] = await ada.bots();
  const texts = { title: 'Garden Helper', tagline: 'Knows every plant', demo_enabled: true };
  // The link runs a script instead of opening a page, so the listing has to be refused.
  const entry = { source_bot_id: bot?.id, ...texts, external_url: 'javascript:alert(1)' };
  expect((await ada.call('POST', '/api/marketplace/listings', entry)).status).toBe(400);
  const shown = { ...entry, external_url: 'https://example.test' };
  // Publishing the same bot twice replaces the texts, so the list below contains it once.
  for (const _ of ['first', 'again']) await ada.call('POST', '/api/marketplace/listings', shown);
  const found = (await list()).filter(({ title }) => title === 'Garden Helper');
  expect(found).toHaveLength(1);
  // The client accepts only English letters, digits and hyphens in the address of a listing, so a
  // Russian title must be converted.
  const [, other] = await ada.bots();
  await ada.call('POST', '/api/marketplace/listings', {
    ...shown,
    source_bot_id: other?.id,
    title: 'Садовник',
  });
  const russian = (await list()).find(({ title }) => title === 'Садовник');
  expect(russian?.slug).toMatch(/^[a-z0-9][a-z0-9-]*$/);
  // The public list must not reveal the address of the bot's owner.
  expect(JSON.stringify(found)).not.toContain('ada@example.test');

  const visitor = new Visitor('192.0.2.1');
  const { body: demo } = await visitor.open(found[0]?.listing_id ?? '');
  expect((await visitor.say(demo, 'hello')).text).toMatch(/^Hello!/);
  const before = (await bob.bots()).length;
  await bob.call('POST', '/api/access-requests', { listing_id: found[0]?.listing_id });
  const requests = '/api/access-requests?role=creator&status=pending';
  const { body } = await ada.call<{ items: Json[] }>('GET', requests);
  expect(body.items).toMatchObject([{ requester_email: 'bob@example.test' }]);
  // Both get an inbox row: the owner sees the request until it is answered, the other person sees
  // the new bot.
  const inbox = async (person: Guest) =>
    (await person.call<{ rows: { text: string; tab: string }[] }>('GET', '/api/inbox')).body
      .rows[0];
  tolva.engine.clock.advance(60_000);
  const requestRow = { text: expect.stringContaining('bob@example.test') };
  expect(await inbox(ada)).toMatchObject({ ...requestRow, tab: 'inbox' });
  const path = `/api/access-requests/${body.items[0]?.request_id}/approve`;
  // The second approval must neither lend another bot nor fail; Bob has exactly one more than
  // before.
  for (const _ of ['first', 'again']) await ada.call('POST', path, { duration_days: 30 });
  expect(await bob.bots()).toHaveLength(before + 1);
  tolva.engine.clock.advance(60_000);
  expect(await inbox(ada)).toMatchObject({ ...requestRow, tab: 'done' });
  expect((await inbox(bob))?.text).toContain('30 days');
  // A loan with an end date is shown as `rent`. In the test of a saved demo, access without one is
  // a `gift`.
  expect(await bob.lease()).toMatchObject({ status: 'active', share_kind: 'rent' });

  // After withdrawing a listing, its owner can still answer open requests and publish it again at
  // the same address.
  const carl = new Guest(tolva, 'carl@example.test');
  // Carl asks before the withdrawal, so that a request is still open when the listing disappears.
  await carl.call('POST', '/api/access-requests', { listing_id: found[0]?.listing_id });
  const place = `/api/marketplace/listings/${found[0]?.slug}`;
  // For anybody but its owner, the listing behaves as if it did not exist, hence 404.
  expect((await bob.call('DELETE', place)).status).toBe(404);
  expect((await ada.call('DELETE', place)).status).toBe(200);
  expect((await list()).map(({ slug }) => slug)).not.toContain(found[0]?.slug);
  const { body: waiting } = await ada.call<{ items: Json[] }>('GET', requests);
  const decline = `/api/access-requests/${waiting.items[0]?.request_id}/decline`;
  expect((await ada.call('POST', decline)).status).toBe(200);
  // The same bot is published again and gets its old slug back, not one with a number added.
  await ada.call('POST', '/api/marketplace/listings', shown);
  expect((await list()).map(({ slug }) => slug)).toContain(found[0]?.slug);
});

test('Explore leaves out a listed bot that cannot be read, and shows the others', async () => {
  const ada = new Guest(tolva, 'ada@example.test');
  const all = await list();
  const [first, second] = await ada.bots();
  for (const { id } of [first, second] as { id: string }[]) {
    const entry = { source_bot_id: id, title: 'Garden Helper', tagline: 'Knows every plant' };
    await ada.call('POST', '/api/marketplace/listings', entry);
  }
  const { db } = tolva.engine;
  // Two kinds of damage: one bot has no readable record, and the listing of the other lacks its
  // texts. Each must be left out for itself.
  db.run("UPDATE bots SET record = 'null' WHERE id = ?", String(first?.id));
  db.run("UPDATE listings SET record = '{}' WHERE botId = ?", String(second?.id));
  // The skipped rows may be logged as errors, which would clutter the output of the tests.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  // `all` was read before Ada published anything, so equality means that both damaged listings are
  // missing and nothing else is.
  expect(await list()).toEqual(all);
  log.mockRestore();
  const archived = { id: first?.id, threadId: first?.threadId, name: 'Bot', hidden: true };
  expect((await ada.bots())[0]).toMatchObject(archived);
});

test('an old access request is added to the inbox of the owner only once', async () => {
  const [ada, bob] = [new Guest(tolva, 'ada@example.test'), new Guest(tolva, 'bob@example.test')];
  const [source] = await ada.bots();
  const entry = { source_bot_id: source?.id, title: 'Garden Helper', tagline: 'Knows every plant' };
  await ada.call('POST', '/api/marketplace/listings', entry);
  const listing = (await list()).find(({ title }) => title === 'Garden Helper');
  await bob.call('POST', '/api/access-requests', { listing_id: listing?.listing_id });
  const read = async (person: Guest) => {
    const { rows } = (await person.call<{ rows: Json[] }>('GET', '/api/inbox')).body;
    return rows.filter(({ text }) => String(text).includes('bob@example.test'));
  };
  // Imitates a request from the time before such rows existed: its announcement stays in the
  // inbox, but `requests` knows nothing of it.
  tolva.engine.db.run('DELETE FROM requests');
  tolva.engine.clock.advance(60_000);
  expect(await read(ada)).toMatchObject([{ kind: 'answer' }]);
  // The first restart replaces the old announcement, and the second must find nothing left to do.
  // Matching against an array with one row also checks that there is no other.
  for (const _ of ['first', 'again']) {
    // The new engine goes into `tolva`, so that `afterEach` removes it. Ada needs a new `Guest`
    // because the old one holds the previous engine.
    tolva = await tolva.restart();
    const row = { kind: 'message', unread: true, tab: 'inbox' };
    expect(await read(new Guest(tolva, 'ada@example.test'))).toMatchObject([row]);
  }
});

test('a bot saved from a demo answers after its owner agrees, or with the person’s own model', async () => {
  const [ada, bob] = [new Guest(tolva, 'ada@example.test'), new Guest(tolva, 'bob@example.test')];
  const [source] = await ada.bots();
  const entry = { source_bot_id: source?.id, title: 'Garden Helper', tagline: 'Knows every plant' };
  const { body: shown } = await ada.call<{ listing: Listed }>(
    'POST',
    '/api/marketplace/listings',
    entry,
  );
  const visitor = new Visitor('192.0.2.1');
  const { body: demo } = await visitor.open(shown.listing.listing_id);
  await visitor.say(demo, 'hello');
  const { demo_session_id, claim_token } = demo;
  await bob.call('POST', '/api/demo/claim', { demo_session_id, claim_token });
  const bot = (await bob.bots()).at(-1);
  const ask = async (text: string) => {
    const sending = { text, threadId: bot?.threadId, sendId: text };
    return (await bob.call('POST', `/api/bots/${bot?.id}/messages`, sending)).body.code;
  };
  expect(await bob.lease()).toMatchObject({ share_kind: 'gift' });
  // The bot uses nothing of the owner's until the owner agrees.
  const lentBy = async () =>
    (await ada.call<{ rows: Json[] }>('GET', '/api/bot-invites/sponsor/dashboard')).body.rows;
  expect(await lentBy()).toEqual([]);
  // Saving a demo gives a budget of zero that has already ended, so the bot cannot answer on the
  // owner's model yet.
  expect(await ask('first')).toBe('ERR_CAP_EXCEEDED');
  const modelSelection = { instanceId: 'practice', model: 'practice-1' };
  // On a model of his own, Bob can use the bot without any agreement from Ada.
  await bob.call('PATCH', `/api/bots/${bot?.id}`, { modelSelection });
  expect(await ask('on my own')).toBeUndefined();

  const { grant_id } = await bob.lease();
  // The field holds the id of a grant here, not of a listing. This is how the bot's own page asks
  // its owner.
  await bob.call('POST', '/api/access-requests', { listing_id: grant_id });
  const { body } = await ada.call<{ items: Json[] }>('GET', '/api/access-requests?role=creator');
  await ada.call('POST', `/api/access-requests/${body.items[0]?.request_id}/approve`, {});
  // `sponsor:` with the id of the grant names the lent model. Bob has switched to his own, so the
  // test switches back to see whether the new budget works.
  const lent = { instanceId: `sponsor:${grant_id}`, model: 'practice-1' };
  await bob.call('PATCH', `/api/bots/${bot?.id}`, { modelSelection: lent });
  expect(await ask('on yours')).toBeUndefined();
  expect(await lentBy()).toHaveLength(1);
});

test.each(['the bot’s own page', 'Explore'])(
  'a bot saved from a demo stays when the owner’s model ends after 30 days, requested in %s',
  async (place) => {
    const [ada, bob] = [new Guest(tolva, 'ada@example.test'), new Guest(tolva, 'bob@example.test')];
    const [source] = await ada.bots();
    const entry = { source_bot_id: source?.id, title: 'Garden Helper', tagline: 'Knows plants' };
    await ada.call('POST', '/api/marketplace/listings', entry);
    const listing = (await list()).find(({ title }) => title === 'Garden Helper');
    const visitor = new Visitor('192.0.2.1');
    const saveDemo = async () => {
      const { body: demo } = await visitor.open(listing?.listing_id ?? '');
      await visitor.say(demo, 'hello');
      const { demo_session_id, claim_token } = demo;
      await bob.call('POST', '/api/demo/claim', { demo_session_id, claim_token });
    };
    await saveDemo();
    const bot = (await bob.bots()).at(-1);
    const ask = async () => {
      const sending = { text: 'hello', threadId: bot?.threadId, sendId: `${Math.random()}` };
      const { body } = await bob.call('POST', `/api/bots/${bot?.id}/messages`, sending);
      await tolva.engine.turns.get(String(bot?.threadId))?.done;
      return body.code;
    };
    const agree = async () => {
      const { grant_id } = await bob.lease();
      // In Explore the request names the listing, on the bot's own page the grant. Both ways must
      // lead to the same result.
      const listing_id = place === 'Explore' ? listing?.listing_id : grant_id;
      await bob.call('POST', '/api/access-requests', { listing_id });
      const path = '/api/access-requests?role=creator';
      const [request] = (await ada.call<{ items: Json[] }>('GET', path)).body.items;
      await ada.call('POST', `/api/access-requests/${request?.request_id}/approve`, {});
    };
    const DAY = 24 * 3600_000;
    const lentRows = async () =>
      (await ada.call<{ rows: Json[] }>('GET', '/api/bot-invites/sponsor/dashboard')).body.rows;

    // The second round begins when the first budget has ended, and shows that the owner can agree
    // again with the same effect.
    for (const _ of ['first month', 'second month']) {
      await agree();
      // Another demo of the same bot takes nothing away.
      await saveDemo();
      expect(await ask()).toBeUndefined();
      const end = tolva.engine.clock.now() + 30 * DAY;
      // The end is compared with a tolerance of one day, since it need not fall on the exact
      // moment at which the test computes it.
      expect(Math.abs(Number((await lentRows())[0]?.expires_at) - end)).toBeLessThan(DAY);
      // On day 29 the model still answers. Two days later, on day 31, the 30 days are over.
      tolva.engine.clock.advance(29 * DAY);
      expect(await ask()).toBeUndefined();
      tolva.engine.clock.advance(2 * DAY);
      expect(await ask()).toBe('ERR_CAP_EXCEEDED');
      // Only the owner's model has ended. The access itself stays active, which is why Bob's own
      // model can take over after the loop.
      expect(await bob.lease()).toMatchObject({ status: 'active', usage_pct: 100 });
    }
    const modelSelection = { instanceId: 'practice', model: 'practice-1' };
    await bob.call('PATCH', `/api/bots/${bot?.id}`, { modelSelection });
    expect(await ask()).toBeUndefined();
  },
);

test('migration ends the owner’s model for bots from demos 30 days after the owner agreed', () => {
  const db = new Database(':memory:');
  // The migration is found by a phrase in its SQL, so that phrase has to stay there. The steps
  // before it build the database as it was when such bots were saved.
  const step = migrations.findIndex((sql) => sql.includes('Who kept a public bot'));
  migrate(db, { steps: migrations.slice(0, step) });
  // The kind of invitation that the migration looks for: public, lent under this label and without
  // a number of days.
  const kept = { tier: 'public_sealed', lent: { providerLabel: 'Tolva' }, days: null };
  // `agreed` and `new` match and differ only in `countsFrom`. The others each miss one condition
  // or have no readable terms, and must stay as they are.
  const records = {
    agreed: { ...kept, cap: { countsFrom: 1000 } },
    damaged: null,
    demo: { ...kept, cap: {}, within: 'demo' },
    lent: { ...kept, cap: {}, lent: { providerLabel: 'Maker' } },
    new: { ...kept, cap: {} },
    rented: { ...kept, cap: {}, days: 30 },
  };
  db.exec("INSERT INTO accounts (id, createdAt) VALUES ('ada', 1)");
  for (const [id, record] of Object.entries(records)) {
    // `?1` is used three times, so the id also serves as token and code and keeps them distinct.
    db.run(
      `INSERT INTO botInvites (id, ownerId, botId, token, code, status, createdAt, record)
        VALUES (?1, 'ada', 'bot', ?1, ?1, 'active', 1, ?2)`,
      id,
      JSON.stringify(record),
    );
  }
  // Runs the remaining steps, beginning with the one under test, on the rows just added.
  migrate(db);
  const sql = "SELECT id, record ->> '$.cap.endsAt' AS endsAt FROM botInvites ORDER BY id";
  const ends = db.all<{ id: string; endsAt: number | null }>(sql);
  // `agreed` counts from 1000, so it ends at 1000 + 2,592,000,000 = 2,592,001,000. `new` never had
  // a budget and gets 0, an end in the past, just like a demo that is saved today.
  expect(ends.filter(({ endsAt }) => endsAt !== null)).toEqual([
    { id: 'agreed', endsAt: 1000 + 30 * 24 * 3600_000 },
    { id: 'new', endsAt: 0 },
  ]);
  db.close();
});

/*
 * Runs `openImport` from the file to the stored ledger, with `fetch` replaced by a mock engine
 * that records each request in `seen`. The answers given to `mockEngine` decide whether an import
 * goes through the engine or the browser, and the calls of `importTeam` show whether the browser
 * created the bots. The exports are small archives built in memory. The ledger outlives a single
 * test, so each test gets its own `scope`, while `seen` and `importTeam` are reset in place.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getCardKey } from '../../engine/migration/buildDocument';
import type { MigrationDocument } from '../../engine/migration/migrationDocument';
import { zipFiles } from '../../engine/migration/zipFiles';
import { plantedSecrets } from '../testing/plantedSecrets';
import { writeZip } from '../testing/writeZip';
import { listLocalRecords, readLedger } from './ledgerStore';
import { openImport } from './openImport';
import type { ImportSession } from './types';

interface Seen {
  path: string;
  headers: Record<string, string>;
  text: string;
}

/**
 * Requests are recorded before they are answered, so those that end in a network error or an error
 * status appear here too.
 */
const seen: Seen[] = [];
type Answers = Record<string, unknown>;

/** Mocks an engine. Each path responds with a status, an error, or the result of a function. */
function mockEngine(answers: Answers): void {
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const path = url.replace('/api/tolva-migration', '');
    // Wrapping the body in a `Response` reads strings and blobs alike.
    const text = init.body ? await new Response(init.body).text() : '';
    seen.push({ path, headers: init.headers as Record<string, string>, text });
    // A path that is missing from `answers` gets 404, which `migrationFetch` treats as something
    // the engine does not support. With `mockEngine({})` the whole import therefore runs in the
    // browser.
    const answer = path in answers ? answers[path] : 404;
    // Throwing imitates a lost connection, where `fetch` rejects and there is no status.
    if (answer instanceof Error) throw answer;
    if (typeof answer === 'number') {
      // The code matters only for some statuses. For 409 it selects the message about too many
      // bots. For 403 it differs from `not_allowed`, so the user is asked to sign in. For 404, 405
      // and 501 the body is not looked at.
      return new Response('{"code":"too_many_bots"}', { status: answer });
    }
    const body = typeof answer === 'function' ? answer(JSON.parse(text)) : answer;
    return new Response(JSON.stringify(body));
  });
}

/** Simulates the review by the engine. Its response has no chats and skills, as the page asks. */
const review = ({ document }: { document: MigrationDocument }) => ({
  ...document,
  agents: document.agents.map((agent) => ({ ...agent, archive_threads: [], skills: [] })),
});
const imported = { bots: [{ id: 'b1', name: 'Claude' }], archive: { added: 2 } };

const createMessage = (uuid: string, text: string, sender = 'human') => ({
  ...{ uuid, text, sender },
  created_at: '2024-03-01T10:00:00Z',
});
const chat = (uuid: string, ...chat_messages: object[]) => ({
  ...{ uuid, name: `Chat ${uuid}`, created_at: '2024-03-01T10:00:00Z', chat_messages },
});
/**
 * Later tests count on this data: three messages in two chats, and two memory notes, one from each
 * message of the human.
 */
const chats = [
  chat(
    'c1',
    createMessage('m1', 'Remember that I grow apples'),
    createMessage('m2', 'Noted.', 'assistant'),
  ),
  chat('c2', createMessage('m3', 'I prefer short answers')),
];

const createZipFile = (files: Record<string, unknown>) =>
  new File(
    [
      writeZip(
        Object.entries(files).map(([name, value]) => ({ name, content: JSON.stringify(value) })),
      ),
    ],
    'export.zip',
  );
const createExport = (conversations: object[] = chats) =>
  createZipFile({ 'users.json': [{ uuid: 'u' }], 'conversations.json': conversations });

let scope = '';
const open = (file: File) => openImport({ file, platform: 'claude_duet', scope });
/**
 * Stands for creating the bots from the browser. It must not be called when the engine did the
 * import or may have done it.
 */
const importTeam = vi.fn(async () => ({ bots: [{ id: 'new', name: 'Claude' }] }));

beforeEach(() => {
  // The ledger is stored under the scope. With a fixed scope, an import of an earlier test would
  // make the same export look like a repeated one.
  scope = `scope ${Math.random()}`;
  seen.length = 0;
  importTeam.mockClear();
});

const signInMessage = /Sign in to Tolva again/;
const tryLaterMessage = /couldn't finish this right now/;
const networkError = new TypeError('network');

describe('choosing between the engine and the browser', () => {
  // The last column is the route if it is a string, and the expected error message if it is a
  // pattern. Only a missing, silent or unusable preview leads to the browser. A 401 or 500 comes
  // from an engine that has the preview, so the error reaches the user.
  it.each([
    ['has no import preview (404)', 404, 'browser'],
    ['does not allow the request (405)', 405, 'browser'],
    ['does not support the import (501)', 501, 'browser'],
    ['does not respond', networkError, 'browser'],
    ['sends an invalid response', { ok: true }, 'browser'],
    ['requires a sign-in', 401, signInMessage],
    ['reports a server error', 500, tryLaterMessage],
  ])('imports in the browser or shows an error when the engine %s', async (_, answer, expected) => {
    mockEngine({ '/preview': answer });
    const session = open(createExport());
    // In the error cases there is no session to commit, so the test ends here.
    if (typeof expected !== 'string') return expect(session).rejects.toThrow(expected);
    expect((await session).via).toBe(expected);
    await (await session).commit(new Set(), importTeam);
    // After the preview has failed, `commit` sends nothing more to the engine, and the bots are
    // created once by `importTeam`.
    expect(seen.map(({ path }) => path)).toEqual(['/preview']);
    expect(importTeam).toHaveBeenCalledOnce();
  });

  it.each([
    [404, 'browser'],
    [405, 'browser'],
    [501, 'browser'],
    // The engine may already have created the bots. Importing them in the browser could create
    // them a second time.
    [networkError, tryLaterMessage],
    [504, tryLaterMessage],
    [403, signInMessage],
    [409, /no room for another bot/],
  ])('creates no duplicate bots when an import ends with %s', async (answer, expected) => {
    // The preview works here, so the session starts with the engine and only the writing requests
    // fail.
    mockEngine({ '/preview': review, '/import': answer, '/sync': answer });
    const session = await open(createExport());
    // Both requests start before either is awaited. `Promise.allSettled` then keeps both outcomes,
    // where `Promise.all` would stop at the first rejection.
    const both = [session.commit(new Set(), importTeam), session.sync()];
    for (const result of await Promise.allSettled(both)) {
      if (typeof expected !== 'string')
        expect(result).toMatchObject({ reason: { message: expect.stringMatching(expected) } });
      else expect(result).toMatchObject({ value: { via: expected } });
    }
    expect(importTeam).toHaveBeenCalledTimes(expected === 'browser' ? 1 : 0);
    // A failed import must leave no record, or the next attempt would treat memories as imported
    // although that is not certain.
    expect(listLocalRecords(scope)).toHaveLength(expected === 'browser' ? 1 : 0);
  });
});

it('sends complete chats and documents even if the review response omits them', async () => {
  mockEngine({ '/preview': review, '/import': imported });
  const docs = [{ filename: 'soil.md', content: 'Clay', created_at: '2024-03-01T10:00:00Z' }];
  const session = await open(
    createZipFile({
      'users.json': [{ uuid: 'u' }],
      'conversations.json': chats,
      'projects.json': [{ uuid: 'p', name: 'Garden', docs }],
    }),
  );
  // The mock preview returns empty `archive_threads`, so these titles and counts can only come
  // from the data read on this device.
  expect(session.document.agents[0]?.archive_threads).toMatchObject([
    { title: 'Chat c1', message_count: 2 },
    { title: 'Chat c2', message_count: 1 },
  ]);
  const [agent] = session.document.agents;
  const [refused, kept] = agent?.passport.cards ?? [];
  if (!agent || !refused) throw new Error('The export has no memories.');
  // `commit` takes the keys of the notes that the user refused, so an empty set means that all of
  // them are wanted.
  const result = await session.commit(new Set([getCardKey(agent, refused)]), importTeam);
  // The mock answer has no `passport_saved`, and the result then reports 0 rather than leaving it
  // out.
  expect(result).toMatchObject({ ...imported, passport_saved: 0, via: 'server' });
  const { document, disabled_card_ids } = JSON.parse(seen.at(-1)?.text ?? '');
  const threads = (document as MigrationDocument).agents[0]?.archive_threads;
  expect(threads?.map(({ messages }) => messages.map(({ text }) => text))).toEqual([
    ['Remember that I grow apples', 'Noted.'],
    ['I prefer short answers'],
  ]);
  // A refused note is still sent, but with `enabled: false`. Its id is also listed in
  // `disabled_card_ids`.
  expect(document.agents[0].passport.cards).toMatchObject([
    { id: refused.id, enabled: false },
    { id: kept?.id, enabled: true },
  ]);
  expect(disabled_card_ids).toEqual([refused.id]);
  // The project became the second agent and its document a skill. Months start at 0 in `Date.UTC`,
  // so 2 is March and the value equals `2024-03-01T10:00:00Z`.
  expect(document.agents[1].skills).toMatchObject([
    { instructions: 'Clay', file_name: 'soil.md', created_at: Date.UTC(2024, 2, 1, 10) },
  ]);
});

it('sends an import again under the same id only after a lost answer', async () => {
  const answers: Answers = { '/preview': review, '/import': networkError };
  mockEngine(answers);
  const session = await open(createExport());
  // The first three commits fail on purpose. Their errors are dropped because only the sent
  // headers matter.
  const commit = (...disabled: string[]) =>
    session.commit(new Set(disabled), importTeam).catch(() => {});
  await commit();
  await commit();
  await commit('pc_1');
  // The mock looks up its answer on every request, so changing the object is enough to let the
  // fourth commit succeed.
  answers['/import'] = imported;
  await commit('pc_1');
  await commit('pc_1');
  // The preview request carries no such header and is dropped by the empty array.
  const ids = seen.flatMap(({ headers }) => new Headers(headers).get('idempotency-key') ?? []);
  // Each id is replaced by the position where it first occurred. Commit 2 repeats commit 1 after a
  // lost answer and keeps its id. Commit 3 disables a note, so its content and id are new. Commit
  // 4 repeats commit 3 and keeps the id. Commit 5 has the same content but follows a success, so
  // it counts as a new import.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 2, 4]);
});

// The engine names the part that is too large in `field`. Without a known name the general message
// is shown, and in no case does the import move to the browser.
it.each([
  ['memory', 'Chats and documents can stay.'],
  ['chat', 'Delete this chat'],
  [undefined, "couldn't finish this right now"],
])('says what can be left out of an export whose %s is too large', async (field, text) => {
  vi.stubGlobal('fetch', async () => Response.json({ code: 'too_large', field }, { status: 413 }));
  await expect(open(createExport())).rejects.toThrow(text);
});

it('recognizes a repeated export and counts only new messages as added', async () => {
  mockEngine({});
  const first = await open(createExport());
  const { archive } = await first.commit(new Set(), importTeam);
  // The archive counts messages, not chats: c1 has two and c2 has one.
  expect(archive).toEqual({ added: 3, updated: 0, unchanged: 0, total_in_archive: 3 });
  // The ledger stored by the first commit under the same scope marks both notes as unchanged, and
  // they are then disabled in advance.
  const again = await open(createExport());
  const cards = again.document.agents[0]?.passport.cards ?? [];
  expect(cards.map(({ diff_state, enabled }) => [diff_state, enabled])).toEqual([
    ['unchanged', false],
    ['unchanged', false],
  ]);
  expect(await again.sync()).toMatchObject({ added: 0, unchanged: 3, via: 'browser' });
  // The bot may have been deleted meanwhile, so the selected memory is imported again.
  expect((await again.commit(new Set(), importTeam)).passport_saved).toBe(2);
  // Only m4 is new, so 1 is added to the 3 known messages, which makes 4 in total.
  const newer = await open(createExport([...chats, chat('c3', createMessage('m4', 'New'))]));
  expect(await newer.sync()).toMatchObject({ added: 1, unchanged: 3, total_in_archive: 4 });
});

it('enables all memory notes again when the imported bot was deleted', async () => {
  // The record id joins the platform and the agent's id with a colon.
  const here = [{ record_id: 'claude_duet:claude-main' }];
  const answers: Answers = {
    '/preview': review,
    '/import': imported,
    '/imports': { imports: here },
  };
  mockEngine(answers);
  await (await open(createExport())).commit(new Set(), importTeam);
  const cards = async () =>
    (await open(createExport())).document.agents[0]?.passport.cards.map(({ enabled }) => enabled);
  expect(await cards()).toEqual([false, false]);
  // The ledger on this device still contains the import. The engine's list no longer does, and
  // that is enough to offer the notes as new.
  mockEngine({ ...answers, '/imports': { imports: [] } });
  expect(await cards()).toEqual([true, true]);
});

it('removes every planted secret from all sent and stored data', async () => {
  mockEngine({ '/preview': review, '/import': imported });
  const all = plantedSecrets.map(({ text }) => text);
  // The secrets are placed in messages, a project prompt, a document and the memory list, because
  // each of these is read separately.
  const file = createZipFile({
    'users.json': [{ uuid: 'u' }],
    'conversations.json': [
      chat('c1', ...all.map((text, at) => createMessage(`m${at}`, `Remember: ${text}`))),
    ],
    'projects.json': [
      {
        uuid: 'p',
        name: 'Keys',
        prompt_template: all.join('\n'),
        docs: [{ filename: 'a.md', content: all.join('\n\n') }],
      },
    ],
    'memories.json': [{ conversations_memory: all.map((text) => `- ${text}`).join('\n') }],
  });
  const session = await open(file);
  await session.commit(new Set(), importTeam);
  // The same file is imported a second time without the engine, so that the data for `importTeam`
  // is covered too. `seen` keeps the requests of both runs.
  mockEngine({});
  const alone = await open(file);
  await alone.commit(new Set(), importTeam);
  const out = [
    ...seen.map(({ text }) => text),
    JSON.stringify([session.document, importTeam.mock.calls, readLedger(scope)]),
  ].join('\n');
  // Proves that the messages around the secrets did arrive. Otherwise an empty output would pass
  // the next check.
  expect(out).toContain('Remember: ');
  // Comparing the list with an empty array makes a failure show which secrets got through.
  expect(plantedSecrets.filter(({ secret }) => out.includes(secret))).toEqual([]);
});

it('reports the skills of a JSON export that exceed the limit', async () => {
  mockEngine({});
  const skills = Array.from({ length: 45 }, (_, at) => ({ name: `${at}`, instructions: 'Do it.' }));
  const written = JSON.stringify({ format: 'grok-bot-export', bots: [{ name: 'Iris', skills }] });
  const { coverage } = (await open(new File([written], 'a.json'))).document;
  // Of 45 skills, 30 are imported. The status is `partial` and the original number stays visible,
  // so the user can learn that 15 are missing.
  expect(coverage.categories.skills).toMatchObject({
    status: 'partial',
    imported_count: 30,
    source_reported_count: 45,
  });
});

it('reads UTF-16 text, an unpacked folder and an archive repacked on a Mac', async () => {
  mockEngine({});
  const answer = '{"format":"grok-bot-export","bots":[{"name":"Мария"}]}';
  const windows = Buffer.from(`\uFEFF${answer}`, 'utf16le');
  const unpacked = zipFiles('data', [
    { path: 'data/users.json', file: new File(['[{"uuid":"u"}]'], 'users.json') },
    { path: 'data/conversations.json', file: new File([JSON.stringify(chats)], 'c.json') },
  ]);
  // macOS adds a `__MACOSX` folder with `._` files that hold metadata instead of JSON. They must
  // neither break the import nor add an agent.
  const packedAgain = writeZip([
    { name: '__MACOSX/muse/chats/._a.json', content: '\0\x05' },
    { name: 'muse/chats/a.json', content: '{"messages":[{"text":"Hi"}]}' },
  ]);
  const names = async (file: File) => (await open(file)).document.agents.map(({ name }) => name);
  expect(await names(new File([windows], 'a.json'))).toEqual(['Мария']);
  expect(await names(new File([packedAgain], 'a.zip'))).toEqual(['Muse']);
  // The folder and the archive contain the same export, so they must get the same `migration_id`.
  // Otherwise changing the packing would make it look like another export.
  expect((await open(unpacked)).document).toMatchObject({
    migration_id: (await open(createExport())).document.migration_id,
    agents: [{ archive_threads: [{ message_count: 2 }, { message_count: 1 }] }],
  });
});

it('omits the advice to drop a folder on devices that cannot drag one', async () => {
  const huge = new File([], 'a.zip');
  // Overriding `size` imitates a file of 200 MB without allocating it.
  Object.defineProperty(huge, 'size', { value: 200 * 1024 * 1024 });
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query === '(hover: none)' }));
  // The pattern allows exactly one more sentence after the one about the limit, so additional
  // advice would fail the test.
  await expect(open(huge)).rejects.toThrow(/^The archive is larger than 128 MB\.[^.]*\.$/);
  // The next tests expect the advice about the folder, so the simulated touch device must not
  // remain.
  vi.unstubAllGlobals();
});

describe('an invalid file', () => {
  const bytes = (...files: Parameters<typeof writeZip>[0]) => new File([writeZip(files)], 'a.zip');
  const huge = new File([], 'a.zip');
  Object.defineProperty(huge, 'size', { value: 200 * 1024 * 1024 });
  it.each([
    [
      'a damaged archive',
      new File([new Uint8Array([0x50, 0x4b, 3, 4, 0, 0])], 'a.zip'),
      /looks damaged/,
    ],
    ['a file above the size limit', huge, /larger than 128 MB.*unpacked folder/],
    [
      'an archive that is too large when unpacked',
      bytes({ name: 'conversations.json', claims: 4_000_000_000 }),
      /larger than 128 MB/,
    ],
    [
      'an archive with a path outside its folder',
      bytes({ name: '../../key', content: 'x' }),
      /pointing outside/,
    ],
    [
      'an archive with a password',
      bytes({ name: 'conversations.json', content: '[]', isLocked: true }),
      /has a password/,
    ],
    ['an archive with only photos', bytes({ name: 'photo.jpg', content: 'x' }), /Claude/],
    ['a text file that is not an export', new File(['Dear Ada'], 'a.txt'), /Could not parse JSON/],
    ['a picture', new File([new Uint8Array([0xff, 0xd8, 0xff, 0xe0])], 'a.jpg'), /neither an/],
    [
      'a single file from an export',
      new File(['[{"uuid":"c1"}]'], 'conversations.json'),
      /whole archive/,
    ],
  ])(
    '%s is rejected with the reason, without a request to the engine',
    async (_, file, expected) => {
      // The engine would accept a preview, so an empty `seen` shows that the file was rejected
      // before any request.
      mockEngine({ '/preview': review });
      await expect(open(file)).rejects.toThrow(expected);
      expect(seen).toEqual([]);
    },
  );
});

describe('sending an agent to the cloud', () => {
  const target = { account_id: 'cloud-1', workspace_label: 'Home' };
  const choice = {
    includePassport: true,
    threadIds: new Set(['c1']),
    disabledCardIds: new Set<string>(),
  };
  let session: ImportSession;
  beforeEach(async () => {
    // There is no preview here, so the session is opened in the browser. Sending to the cloud must
    // work all the same. The count is a string on purpose.
    mockEngine({ '/cloud-transfer': { added: '2' } });
    session = await open(createExport());
  });

  it('sends only the selected chats, with the same key for the same content', async () => {
    const parts = await session.prepareCloud('claude-main', choice, target);
    // Chat c1 has two messages. Both notes are sent, but the one from c2 loses its excerpt,
    // because the user did not select that chat.
    expect(parts).toMatchObject({ cards: 2, messages: 2, strippedExcerpts: 1 });
    const first = await session.sendCloud('claude-main', choice, target);
    // The string `'2'` is read as a number, and the missing `unchanged` becomes 0.
    expect(first).toEqual({ added: 2, unchanged: 0, isRepeat: false });
    const [one] = seen.slice(-1);
    expect(one?.text).toContain('Remember that I grow apples');
    expect(one?.text).not.toContain('"excerpt":"I prefer short answers"');
    const { manifest, migration } = JSON.parse(one?.text ?? '');
    expect(migration.agents[0].archive_threads).toHaveLength(1);
    // The confirmation value is not known to the test, so it is taken out before the exact
    // comparison. The size must equal the one that `prepareCloud` reported.
    const { confirmed_by_user_at: _, ...content } = manifest;
    expect(content).toEqual({
      target_account_id: 'cloud-1',
      target_workspace_label: 'Home',
      include_passport: true,
      selected_archive_thread_ids: ['c1'],
      estimated_bytes: parts.bytes,
    });
    await session.sendCloud('claude-main', choice, target);
    // Equal content must give an equal key even though the transfer is confirmed anew, so that the
    // engine can recognize the repetition.
    expect(seen.at(-1)?.headers['idempotency-key']).toBe(one?.headers['idempotency-key']);
  });

  it('returns null without a cloud endpoint, and rejects when the connection is lost', async () => {
    // The session stays open while the mock is replaced, so only the answer to the transfer
    // changes.
    mockEngine({});
    expect(await session.sendCloud('claude-main', choice, target)).toBeNull();
    mockEngine({ '/cloud-transfer': networkError });
    await expect(session.sendCloud('claude-main', choice, target)).rejects.toThrow(tryLaterMessage);
  });
});

// @vitest-environment jsdom
import { afterEach, describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { isMemoryPath, topicPathFromName } from '../memoryPaths';
import {
  createCronRoutine,
  createWebhook,
  isValidTimeZone,
  listAppTriggers,
  parseEventTypes,
  patchWebhook,
  updateCronRoutine,
} from './automations';
import {
  createBotFolder,
  FOLDERS_COLLAPSED_KEY,
  isFolderName,
  loadCollapsedFolders,
  moveThreadToFolder,
  saveCollapsedFolders,
} from './folders';
import { getMemoryJournal, getMemoryListing, readMemoryFile, writeMemoryFile } from './memory';
import { getBotSkills, getSkillsLibrary, setBotLibrarySkills } from './skillsLibrary';
import { getTeamMemory, patchTeamMemory } from './teamMemory';

/**
 * The tests share this client and differ in the responses they give to stubFetch, which returns
 * the list of requests that were sent.
 */
const api = new EngineClient();

describe('memory', () => {
  // A null path means that the title gives no file name. "Планы 2026" is refused as a whole, not
  // shortened to its digits. Spaces and stray marks around "Plans" are dropped, and 70 characters
  // are cut to 60.
  it.each([
    ['Travel Notes.md', 'memory/travel-notes.md'],
    ['  -- Plans!! ', 'memory/plans.md'],
    ['x'.repeat(70), `memory/${'x'.repeat(60)}.md`],
    ['Планы 2026', null],
    ['_notes', null],
    ['!?', null],
  ])('stores the topic "%s" in the file %s', (title, path) => {
    expect(topicPathFromName(title)).toBe(path);
    // Ties the two functions together: a path made from a title must also pass the check for
    // memory paths.
    if (path) expect(isMemoryPath(path)).toBe(true);
  });

  it('accepts only the paths of memory files', () => {
    const good = ['MEMORY.md', 'memory/log/2026-01-02.md', 'memory/a b_c-1.2.md'];
    // Each path breaks a rule: the case of the index file, a step to the parent folder, two dots
    // in a row, a log without a date as its name, the case of the folder.
    const bad = ['memory.md', 'memory/../x.md', 'memory/a..md', 'memory/log/x.md', 'Memory/a.md'];
    expect(good.filter(isMemoryPath)).toEqual(good);
    expect(bad.filter(isMemoryPath)).toEqual([]);
  });

  it('uses default limits when the engine reports none', async () => {
    // The first topic has no name and takes the last part of its path. The second has no path and
    // is left out; toMatchObject compares the length of arrays, so an extra topic would fail.
    stubFetch({ body: { topics: [{ path: 'memory/a.md' }, { name: 'x' }] } });
    expect(await getMemoryListing(api, 'b')).toMatchObject({
      value: {
        index: { lines: 0, maxLines: 200, maxBytes: 24_576, truncated: false },
        topics: [{ path: 'memory/a.md', name: 'a.md' }],
        logs: [],
      },
    });
  });

  it('keeps the text of a file unchanged, and returns the other version on a conflict', async () => {
    // redactErrorText would change the spaces and the first word of such a text. The text of a
    // file must come through exactly, because it may be edited and written back.
    const text = '  KovaBot  uses composio\n';
    const sent = stubFetch(
      { body: { text, hash: 'h' } },
      { status: 409, body: { error: 'changed', current: 'theirs', currentHash: 'h2' } },
      {},
    );
    const path = 'memory/a b.md';
    expect(await readMemoryFile(api, 'b', path)).toMatchObject({
      value: { path, text, hash: 'h' },
    });
    // A conflict is returned as a result, not thrown, with the other text and its hash in the
    // body.
    expect(await writeMemoryFile(api, 'b', path, 'mine', 'h')).toMatchObject({
      status: 409,
      body: { current: 'theirs', currentHash: 'h2' },
    });
    // An empty hash stands for no expected version, so the third request has to omit expectedHash
    // instead of sending an empty string.
    await writeMemoryFile(api, 'b', path, 'mine', '');
    expect(sent[0]?.path).toBe('/api/bots/b/memory/file?path=memory%2Fa%20b.md');
    expect(sent[1]?.body).toEqual({ path, text: 'mine', expectedHash: 'h' });
    expect(sent[2]?.body).toEqual({ path, text: 'mine' });
  });

  it('lists journal entries and truncates long diffs', async () => {
    // The diff has 5001 characters with its plus sign, and the first 4000 are kept.
    const diff = `+${'x'.repeat(5000)}`;
    // The second entry has no id and is dropped. The first lacks an actor and counts, which become
    // an empty string and 0.
    const entries = [{ id: 'a', diff, revertUnavailableReason: 'Changed since' }, { path: 'x' }];
    const sent = stubFetch({ body: { entries } }, {}, {});
    const entry = { actor: '', added: 0, canRevert: false, why: 'Changed since' };
    expect(await getMemoryJournal(api, 'b', 0)).toMatchObject({
      value: [{ id: 'a', diff: diff.slice(0, 4000), ...entry }],
    });
    await getMemoryJournal(api, 'b', 500);
    await getMemoryJournal(api, 'b');
    // The limit is what follows the equals sign: 0 is raised to 1, 500 is lowered to 200, and a
    // missing limit becomes 50.
    expect(sent.map(({ path }) => path.split('=')[1])).toEqual(['1', '200', '50']);
  });

  it('leaves deleted entries out of the team memory', async () => {
    // Besides the deleted entry, the one without an id disappears. The unknown kind "thing" is
    // read as "term", and a missing status as "accepted".
    const entries = [{ id: 'a', kind: 'thing' }, { id: 'b', status: 'deleted' }, { name: 'c' }];
    const sent = stubFetch({ body: { entries } });
    const accepted = { id: 'a', kind: 'term', status: 'accepted', revision: 0 };
    expect(await getTeamMemory(api)).toMatchObject({ value: { label: '', entries: [accepted] } });
    // The space and the slash check that both ids are encoded; a bare slash would add a segment to
    // the path.
    await patchTeamMemory(api, 'a b', 'x/1', { expectedRevision: 2, accept: true });
    expect(sent[0]?.path).toBe('/api/team-memory?section=');
    expect(sent[1]?.path).toBe('/api/team-memory/x%2F1?section=a%20b');
  });
});

describe('automations', () => {
  // The name shows that trimming comes before the cut to 120 characters: the other way round, the
  // leading space would use up one place and leave 119.
  const input = {
    name: ` ${'n'.repeat(130)} `,
    prompt: ' Do it ',
    botId: 'b',
    enabled: true,
    expression: ' 0  9 * *\t1 ',
    timeZone: 'Europe/Berlin',
  };

  it('trims the fields of a routine, and never changes its bot on an update', async () => {
    // One response serves both requests, since the update below also receives the id "r".
    const sent = stubFetch({ body: { routine: { id: 'r' } } });
    await createCronRoutine(api, input);
    expect(await updateCronRoutine(api, 'r', input)).toEqual({ ok: true, value: { id: 'r' } });
    const fields = {
      name: 'n'.repeat(120),
      prompt: 'Do it',
      enabled: true,
      schedule: { type: 'cron', expression: '0 9 * * 1', timeZone: 'Europe/Berlin' },
    };
    // toEqual rejects extra properties, so the second body proves that botId is not sent on an
    // update, although the input contains it.
    expect(sent.map(({ body }) => body)).toEqual([{ ...fields, botId: 'b' }, fields]);
  });

  it('accepts only time zones that the platform supports', () => {
    const zones = ['Europe/Berlin', 'UTC', '', 'Mars/Base', `UTC${' '.repeat(64)}`];
    expect(zones.filter(isValidTimeZone)).toEqual(['Europe/Berlin', 'UTC']);
  });

  it('parses typed event types and drops invalid ones', () => {
    // Commas, spaces and line breaks all separate types. The second "push" is dropped as a
    // duplicate, "bad/type" and the Cyrillic word as invalid.
    expect(parseEventTypes('push, issue.* push\nbad/type  ключ,a:b')).toEqual([
      'push',
      'issue.*',
      'a:b',
    ]);
    expect(parseEventTypes(Array.from({ length: 30 }, (_, n) => `e${n}`).join())).toHaveLength(20);
  });

  it('returns the credential of a new webhook, and reads an update in either format', async () => {
    // A webhook without an id is read as null, but the credential must still arrive, with its
    // spaces, because a trimmed secret would be a different one.
    const sent = stubFetch({ body: { webhook: {}, credential: { secret: ' s ' } } });
    const { botId, enabled, prompt } = input;
    const created = await createWebhook(api, { name: 'W', prompt, botId, enabled, eventTypes: [] });
    expect(created).toEqual({ ok: true, value: { webhook: null, credential: { secret: ' s ' } } });
    // The empty list of event types is not sent at all.
    expect(sent[0]?.body).toEqual({ name: 'W', prompt: 'Do it', botId, enabled });
    for (const body of [{ id: 'w' }, { webhook: { id: 'w' } }]) {
      stubFetch({ body });
      // The responses contain only an id, so the name and enabled are defaults; the false that was
      // sent is not copied into the result.
      expect(await patchWebhook(api, 'w', { enabled: false })).toMatchObject({
        value: { id: 'w', name: 'Webhook', enabled: true },
      });
    }
  });

  it('names a trigger after its event', async () => {
    // The empty trigger is dropped, and the id of the app stays as the engine sent it.
    stubFetch({ body: { triggers: [{ id: 't', app: 'composio_gmail', event: 'new' }, {}] } });
    expect(await listAppTriggers(api)).toMatchObject({
      value: [{ name: 'new', app: 'composio_gmail' }],
    });
  });
});

describe('folders', () => {
  // The collapsed folders are kept in localStorage, which would otherwise carry them into the next
  // test.
  afterEach(() => localStorage.clear());

  it('creates a folder and moves a thread out of it', async () => {
    const sent = stubFetch({ body: { project: { id: 'f' } } });
    const created = await createBotFolder(api, 'b', ' Work ');
    // The name is read from the response, which has none, so a dash appears instead of the "Work"
    // that was sent.
    expect(created).toMatchObject({ value: { folder: { id: 'f', name: '—', emoji: '' } } });
    await moveThreadToFolder(api, 'b', 't', null);
    // Leaving a folder takes an explicit null, which stays in the JSON body, unlike undefined.
    expect(sent.map(({ body }) => body)).toEqual([{ name: 'Work' }, { projectId: null }]);
    expect(['', '  ', 'a', 'x'.repeat(81)].filter(isFolderName)).toEqual(['a']);
  });

  it('remembers up to 200 collapsed folders', () => {
    expect(loadCollapsedFolders()).toEqual(new Set());
    const ids = Array.from({ length: 250 }, (_, n) => `f${n}`);
    saveCollapsedFolders(new Set(ids));
    // A Set keeps the order of insertion, so f0 to f199 remain and the last 50 are lost.
    expect([...loadCollapsedFolders()]).toEqual(ids.slice(0, 200));
    // Broken JSON must count as nothing stored instead of throwing.
    localStorage.setItem(FOLDERS_COLLAPSED_KEY, '{broken');
    expect(loadCollapsedFolders()).toEqual(new Set());
  });
});

describe('skills', () => {
  it('separates the skills of a bot from those of the library', async () => {
    // Assigned skills may be names or objects with a name; the empty ones are dropped, as is the
    // skill without a name.
    const body = {
      skills: [{ name: 'a', enabled: false }, {}],
      library: [{ name: 'l', everyBot: true }],
      assignedSkills: ['l', { name: 'm' }, '', {}],
    };
    stubFetch({ body });
    expect(await getBotSkills(api, 'b')).toMatchObject({
      value: {
        skills: [{ name: 'a', enabled: false, source: 'bot', shared: false }],
        library: [{ name: 'l', enabled: true, source: 'library', shared: true }],
        assigned: ['l', 'm'],
      },
    });
    stubFetch({ body: { library: body.library } });
    expect(await getSkillsLibrary(api)).toMatchObject({ value: [{ name: 'l', everyBot: true }] });
  });

  it('saves the library skills of a bot without duplicates', async () => {
    const sent = stubFetch({});
    // The repeated "a" is sent once, at its first position.
    await setBotLibrarySkills(api, 'b', ['a', 'b', 'a']);
    expect(sent[0]).toMatchObject({ init: { method: 'PUT' }, body: { skills: ['a', 'b'] } });
  });
});

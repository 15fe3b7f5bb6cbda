// @vitest-environment jsdom
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { isMemoryPath, topicPathFromName } from '../memoryPaths';
import { getMemoryJournal, getMemoryListing, readMemoryFile, writeMemoryFile } from './memory';
import { getTeamMemory, patchTeamMemory } from './teamMemory';

const api = new EngineClient();

describe('memory', () => {
  // Titles are lowercased, lose a trailing ".md" and get hyphens for spaces. The name is cut to 60
  // characters. A title that gives no valid name yields null: "Планы 2026" is rejected as a whole,
  // not shortened to "2026".
  it.each([
    ['Travel Notes.md', 'memory/travel-notes.md'],
    ['  -- Plans!! ', 'memory/plans.md'],
    ['x'.repeat(70), `memory/${'x'.repeat(60)}.md`],
    ['Планы 2026', null],
    ['_notes', null],
    ['!?', null],
  ])('stores the topic "%s" in the file %s', (title, path) => {
    expect(topicPathFromName(title)).toBe(path);
    // A generated path must also pass the check for memory files, so the two functions have to
    // change together.
    if (path) expect(isMemoryPath(path)).toBe(true);
  });

  it('accepts only the paths of memory files', () => {
    const good = ['MEMORY.md', 'memory/log/2026-01-02.md', 'memory/a b_c-1.2.md'];
    // These cover wrong case, a step to the parent folder, a double dot and a log file whose name
    // is not a date.
    const bad = ['memory.md', 'memory/../x.md', 'memory/a..md', 'memory/log/x.md', 'Memory/a.md'];
    expect(good.filter(isMemoryPath)).toEqual(good);
    expect(bad.filter(isMemoryPath)).toEqual([]);
  });

  it('uses default limits when the engine reports none', async () => {
    // The response has no `index` and no `logs`. The second topic has no path and is dropped; the
    // first takes its name from the end of its path.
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
    // The outer spaces, the double space and the line break would be lost if the text were cleaned
    // like a label.
    const text = '  KovaBot  uses composio\n';
    // The replies are used in order: the read, the conflicting write, then the write without a
    // hash.
    const sent = stubFetch(
      { body: { text, hash: 'h' } },
      { status: 409, body: { error: 'changed', current: 'theirs', currentHash: 'h2' } },
      {},
    );
    const path = 'memory/a b.md';
    expect(await readMemoryFile(api, 'b', path)).toMatchObject({
      value: { path, text, hash: 'h' },
    });
    expect(await writeMemoryFile(api, 'b', path, 'mine', 'h')).toMatchObject({
      status: 409,
      body: { current: 'theirs', currentHash: 'h2' },
    });
    // An empty hash is left out of the body, so this write is sent without a version check.
    await writeMemoryFile(api, 'b', path, 'mine', '');
    expect(sent[0]?.path).toBe('/api/bots/b/memory/file?path=memory%2Fa%20b.md');
    expect(sent[1]?.body).toEqual({ path, text: 'mine', expectedHash: 'h' });
    expect(sent[2]?.body).toEqual({ path, text: 'mine' });
  });

  it('lists journal entries and truncates long diffs', async () => {
    // This is 5001 characters long, and exactly the first 4000 are kept.
    const diff = `+${'x'.repeat(5000)}`;
    // The second entry has no id and is dropped.
    const entries = [{ id: 'a', diff, revertUnavailableReason: 'Changed since' }, { path: 'x' }];
    const sent = stubFetch({ body: { entries } }, {}, {});
    const entry = { actor: '', added: 0, canRevert: false, why: 'Changed since' };
    expect(await getMemoryJournal(api, 'b', 0)).toMatchObject({
      value: [{ id: 'a', diff: diff.slice(0, 4000), ...entry }],
    });
    await getMemoryJournal(api, 'b', 500);
    await getMemoryJournal(api, 'b');
    // `limit` is the only query parameter, so the text after "=" is its value: 0 is raised to 1,
    // 500 is lowered to 200, and the default is 50.
    expect(sent.map(({ path }) => path.split('=')[1])).toEqual(['1', '200', '50']);
  });

  it('leaves deleted entries out of the team memory', async () => {
    // Only the first entry remains: the second is deleted and the third has no id. The unknown
    // kind "thing" is read as "term".
    const entries = [{ id: 'a', kind: 'thing' }, { id: 'b', status: 'deleted' }, { name: 'c' }];
    const sent = stubFetch({ body: { entries } });
    const accepted = { id: 'a', kind: 'term', status: 'accepted', revision: 0 };
    expect(await getTeamMemory(api)).toMatchObject({ value: { label: '', entries: [accepted] } });
    // The section comes before the entry id here, but in the address the id is in the path and the
    // section in the query.
    await patchTeamMemory(api, 'a b', 'x/1', { expectedRevision: 2, accept: true });
    expect(sent[0]?.path).toBe('/api/team-memory?section=');
    expect(sent[1]?.path).toBe('/api/team-memory/x%2F1?section=a%20b');
  });
});

// @vitest-environment jsdom
import { afterEach, describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import {
  createBotFolder,
  FOLDERS_COLLAPSED_KEY,
  isFolderName,
  loadCollapsedFolders,
  moveThreadToFolder,
  saveCollapsedFolders,
} from './folders';

const api = new EngineClient();

describe('folders', () => {
  // The collapsed folders live in `localStorage`, so one test would otherwise see the IDs saved by
  // another.
  afterEach(() => localStorage.clear());

  it('creates a folder and moves a thread out of it', async () => {
    // The answer has neither name nor emoji, so the created folder gets the dash and an empty
    // emoji.
    const sent = stubFetch({ body: { project: { id: 'f' } } });
    const created = await createBotFolder(api, 'b', ' Work ');
    expect(created).toMatchObject({ value: { folder: { id: 'f', name: '—', emoji: '' } } });
    await moveThreadToFolder(api, 'b', 't', null);
    // The empty emoji is missing from the first body, while null has to survive in the second,
    // because it is what takes the thread out.
    expect(sent.map(({ body }) => body)).toEqual([{ name: 'Work' }, { projectId: null }]);
    // Two spaces trim to length 0, and 81 characters are one too many.
    expect(['', '  ', 'a', 'x'.repeat(81)].filter(isFolderName)).toEqual(['a']);
  });

  it('remembers up to 200 collapsed folders', () => {
    expect(loadCollapsedFolders()).toEqual(new Set());
    const ids = Array.from({ length: 250 }, (_, n) => `f${n}`);
    saveCollapsedFolders(new Set(ids));
    // The first 200 IDs stay in insertion order, `f0` to `f199`.
    expect([...loadCollapsedFolders()]).toEqual(ids.slice(0, 200));
    // Unreadable JSON has to count as no collapsed folders instead of throwing.
    localStorage.setItem(FOLDERS_COLLAPSED_KEY, '{broken');
    expect(loadCollapsedFolders()).toEqual(new Set());
  });
});

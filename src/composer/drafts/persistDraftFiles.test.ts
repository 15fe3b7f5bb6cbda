// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Attachment } from '../../engine/records/types';
import { connectedEngine } from '../../shell/engineState/testEngine';
import { createComposerState } from '../composerState';
import type { ComposerState } from '../types';
import { persistDraftFiles } from './persistDraftFiles';

// Drafts live in the storage of the window, which all tests share, so leftovers from one test
// would be restored in the next.
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

it('restores the uploaded files of a draft after a reload, until they are removed', async () => {
  // Each call makes a new engine and composer over the same window storage, which is how a reload
  // looks to persistDraftFiles.
  const openPage = async () => {
    const { engine } = await connectedEngine();
    const parts = { engine, composer: createComposerState() };
    return { ...parts, stop: persistDraftFiles(parts) };
  };
  const files = ({ composer }: { composer: ComposerState }) =>
    composer.get().files['a-main']?.map(({ file, status }) => [file.name, file.type, status]);
  const choose = (name: string, uploaded?: Attachment) => ({
    uploadId: name,
    file: new File(['x'], name, { type: 'text/plain' }),
    status: uploaded ? ('ready' as const) : ('uploading' as const),
    uploaded,
  });
  const first = await openPage();
  const uploaded = { kind: 'file', name: 'plan.txt', path: '/f/1', mime: 'text/plain' } as const;
  const chosen = [choose('plan.txt', uploaded), choose('late.txt')];
  first.composer.set({ files: { 'a-main': chosen } });
  // Stopping flushes nothing, so the files must already have been written while `set` ran.
  first.stop();
  // A copy of the session storage while plan.txt is still stored. It is put back below to play
  // another tab.
  const otherTab = { ...window.sessionStorage };

  const second = await openPage();
  // late.txt was still uploading and had no `uploaded` record, so it does not come back.
  expect(files(second)).toEqual([['plan.txt', 'text/plain', 'ready']]);
  // Visiting another thread in between does not restore the file twice.
  second.engine.selectThread('b', 'b-main');
  expect(second.composer.get().files['b-main']).toBeUndefined();
  // The open key went from a to b and back, so the storage is read again. The upload ids filter
  // out the copy that is already in the composer.
  second.engine.selectThread('a', 'a-main');
  expect(files(second)).toHaveLength(1);
  second.composer.set({ files: { 'a-main': [] } });
  second.stop();
  const third = await openPage();
  expect(files(third)).toBeUndefined();
  third.stop();

  // The removal in this tab must not take the file away from a tab whose session storage still
  // holds it.
  Object.assign(window.sessionStorage, otherTab);
  const ofOtherTab = await openPage();
  expect(files(ofOtherTab)).toHaveLength(1);
  ofOtherTab.stop();
});

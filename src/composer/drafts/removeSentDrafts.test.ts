// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { connectedEngine } from '../../shell/engineState/testEngine';
import { createComposerState, setDraft, updateFiles } from '../composerState';
import { toPendingAttachment } from '../toPendingAttachment';
import { markDraftSent, removeSentDrafts, saveDraft } from './draftActions';
import { persistDraftFiles } from './persistDraftFiles';
import { persistDrafts } from './persistDrafts';

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

const plan = toPendingAttachment({ kind: 'file', name: 'plan.pdf', path: '/f/1' }, 'u1');

/**
 * Opens a composer with its own engine on whatever the session storage holds at that moment. Both
 * tabs of the test live in one window, so their session storages are swapped by hand, while the
 * local storage stays shared.
 */
async function openTab() {
  const { engine } = await connectedEngine();
  const parts = { engine, composer: createComposerState() };
  const cleanups = [
    persistDrafts(engine, parts.composer),
    persistDraftFiles(parts),
    removeSentDrafts(parts),
  ];
  return {
    parts,
    // persistDrafts would write the text after a delay of 300 ms, and the test does not wait for
    // that, so the draft is saved explicitly.
    type(text: string) {
      setDraft(parts.composer, 'a-main', text);
      saveDraft(parts, 'a-main');
    },
    read() {
      const { drafts, files } = parts.composer.get();
      return [drafts['a-main'], files['a-main']?.length];
    },
    close() {
      for (const stop of cleanups) stop();
    },
  };
}

// The sent file goes in both cases. The text goes only if it is still the sent one: “Plan B”
// differs from “Plan” and stays.
it.each([
  ['nothing was typed here since', '', ['', 0]],
  ['the text was continued here', 'Plan B', ['Plan B', 0]],
])('drops what another tab has sent if %s', async (_, typed, left) => {
  const first = await openTab();
  first.type('Plan');
  updateFiles(first.parts.composer, 'a-main', () => [plan]);
  const firstTab = { ...sessionStorage };

  // A new tab starts with an empty session storage, so it can get the draft only from what
  // outlives a tab.
  sessionStorage.clear();
  const second = await openTab();
  expect(second.read()).toEqual(['Plan', 1]);
  const secondTab = { ...sessionStorage };
  Object.assign(sessionStorage, firstTab);
  if (typed) first.type(typed);
  const changedTab = { ...sessionStorage };
  Object.assign(sessionStorage, secondTab);
  markDraftSent(second.parts, 'a-main');
  second.close();

  Object.assign(sessionStorage, changedTab);
  // Browsers send this event to other documents, not to the one that wrote. Here both tabs share a
  // document, so it is sent by hand.
  window.dispatchEvent(new StorageEvent('storage', { key: 'tolva.draft.v1.sent' }));
  expect(first.read()).toEqual(left);
  first.close();
});

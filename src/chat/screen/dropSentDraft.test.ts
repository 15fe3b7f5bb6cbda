// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { setDraft } from '../../composer/composerState';
import { connectedEngine, makeMessage } from '../../shell/engineState/testEngine';
import { makeChatParts } from '../testing/testChat';
import { writeDraft } from './drafts';
import { dropSentDraft } from './dropSentDraft';
import { persistDraftFiles } from './persistDraftFiles';
import { getDraftKey, persistDrafts } from './persistDrafts';

beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
});

const plan = { kind: 'file', name: 'plan.pdf', path: '/f/1' } as const;

// Each row holds the case's name, what is typed after the takeover, and the draft and file count
// that must remain.
it.each([
  ['taken over from another tab', '', ['', 0]],
  ['continued in this tab', ' and more', ['Plan and more', 0]],
])('drops what another tab has sent, if the text was %s', async (_, typed, left) => {
  const parts = makeChatParts(await connectedEngine());
  const { engine, composer } = parts;
  const key = getDraftKey(engine, 'a-main') as string;
  writeDraft(key, 'Plan');
  localStorage.setItem(`${key}.files`, JSON.stringify([{ uploadId: 'u1', uploaded: plan }]));
  // Session storage belongs to one tab, so clearing it leaves only what a second tab would share:
  // the draft and file in local storage.
  window.sessionStorage.clear();
  // The two persisting functions come first, because they bring the stored text and file into the
  // composer.
  const cleanups = [
    persistDrafts(engine, composer),
    persistDraftFiles(parts),
    dropSentDraft(parts),
  ];
  const read = () => {
    const { drafts, files } = composer.get();
    return [drafts['a-main'], files['a-main']?.length];
  };
  expect(read()).toEqual(['Plan', 1]);
  // The composer now holds "Plan and more", which no longer equals the sent "Plan", so the text
  // stays.
  if (typed) setDraft(composer, 'a-main', `Plan${typed}`);
  const sent = makeMessage('m1', Date.now(), { role: 'user', text: 'Plan', attachments: [plan] });
  engine.mergeThreadSeq70('a-main', [sent]);
  // The file goes in both cases, because its path /f/1 is among the sent attachments.
  expect(read()).toEqual(left);
  for (const stop of cleanups) stop();
});

// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { makeRoom } from '../testing/makeRoom';
import { dropSentRoomDraft } from './dropSentRoomDraft';
import { readRoomDraftFiles } from './roomDraftFiles';
import { readDraft, writeDraft } from './roomDrafts';

const text = 'Who brings the tent?';
const plan = { uploadId: 'u1', uploaded: { kind: 'file', name: 'plan.pdf', path: 'files/1' } };
/**
 * Without a files entry in `more`, the message counts as sent without attachments.
 */
const say = (authorId: string, more: object = {}) => ({
  id: 'm1',
  seqNo: 1,
  at: Date.now(),
  authorKind: 'person',
  authorId,
  text,
  ...more,
});

// The last column is the draft text and the number of draft files that remain. A sent text without
// plan.pdf empties the text but keeps the file, hence ['', 1].
it.each([
  ['own message', say('me'), ['', 1]],
  ['own message with the file', say('me', { files: [{ name: 'plan.pdf' }] }), ['', 0]],
  ['message of somebody else', say('guest'), [text, 1]],
  ['own message with another text', say('me', { text: `${text} And` }), [text, 1]],
])('a draft of another tab after an %s', (_, message, left) => {
  // Each case gets its own room id, so the drafts of one case cannot leak into the next.
  const id = `room of ${JSON.stringify(message)}`;
  // Written straight to the storage, because writeDraft would make it a draft of this tab, which
  // the last test expects to stay.
  localStorage.setItem(`tolva.r20a.draft.${id}`, text);
  localStorage.setItem(`tolva.r20a.draft.${id}.files`, JSON.stringify([plan]));
  const read = () => [readDraft(id), readRoomDraftFiles(id).length];
  expect(read()).toEqual([text, 1]);
  dropSentRoomDraft(makeRoom({ id, messages: [message] }));
  expect(read()).toEqual(left);
});

it('a draft that was typed in this tab stays', () => {
  writeDraft('r1', text);
  dropSentRoomDraft(makeRoom({ messages: [say('me')] }));
  expect(readDraft('r1')).toBe(text);
});

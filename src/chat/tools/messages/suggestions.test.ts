/*
 * Checks which message the user would reply to, and which replies are offered for it, on plain
 * message records without rendering.
 */
import { expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { findMessageToAnswer, getSuggestedReplies } from './suggestions';

const card = (values: object) =>
  ({ title: '', options: ['Yes', 'no'], ...values }) as unknown as Message['card'];

it('finds the latest answer or card that has no reply yet', () => {
  const answer = makeMessage('answer', 1);
  const step = makeMessage('step', 2, { kind: 'activity' });
  const question = makeMessage('ask', 3, { role: 'user' });
  // Without text, this message counts only because of its card.
  const withCard = makeMessage('card', 4, { text: '', card: card({}) });
  expect(findMessageToAnswer([answer, step])).toBe(answer);
  expect(findMessageToAnswer([answer, question])).toBeUndefined();
  expect(findMessageToAnswer([answer, question, withCard])).toBe(withCard);
});

it('suggests the options of an open card, without duplicates', () => {
  const open = makeMessage('m', 1, { card: card({}) });
  // The suggestion "No" replaces the option "no", since case does not matter, and it comes first.
  expect(getSuggestedReplies(open, 'No')).toEqual(['No', 'Yes']);
  // Each of the three states alone is enough to close the card. Its options go and the suggestion
  // stays.
  for (const closed of [{ answered: 'Yes' }, { stopped: true }, { expired: true }]) {
    expect(getSuggestedReplies({ ...open, card: card(closed) }, 'No')).toEqual(['No']);
  }
  expect(getSuggestedReplies({ ...open, card: card({ requestId: 'r' }) }, null)).toEqual([]);
});

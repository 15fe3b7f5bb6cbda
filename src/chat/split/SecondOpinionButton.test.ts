/*
 * Checks which question is found for an answer: its parent, the nearest earlier question, or none.
 */
import { expect, it } from 'vitest';
import { makeMessage } from '../../shell/engineState/testEngine';
import { questionOfMessage } from './SecondOpinionButton';

const file = '<attached-file path="/x/1" name="plan.txt"></attached-file>';
/**
 * "answer" has no parent, so the search goes back, skips the blank message and stops at "second".
 * "branch" names its parent and gets the raw text.
 */
const messages = [
  makeMessage('q1', 1, { role: 'user', text: 'plan ⟦📎 plan.txt⟧', rawText: `plan ${file}` }),
  makeMessage('q2', 2, { role: 'user', text: 'second' }),
  makeMessage('blank', 3, { role: 'user', text: ' ' }),
  makeMessage('answer', 4),
  makeMessage('branch', 5, { parentId: 'q1' }),
];

it.each([
  ['answer', 'second'],
  ['branch', `plan ${file}`],
  ['q1', undefined],
  ['gone', undefined],
])('finds for the message "%s" the question "%s"', (id, question) => {
  expect(questionOfMessage(messages, id)).toBe(question);
});

/*
 * Checks that a phrase that grows over several results appears once in the joined text, whatever
 * its capital letters.
 */
import { expect, test } from 'vitest';
import { joinTranscripts } from './browserRecognition';

test('joins growing partial results without repeating them', () => {
  expect(joinTranscripts(['Hello', 'hello how', 'hello how are you', ' and Ann'])).toBe(
    'hello how are you and Ann',
  );
});

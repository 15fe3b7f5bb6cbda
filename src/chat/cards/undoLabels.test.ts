/*
 * Checks the sentence shown for a failed undo, by status and error text.
 */
import { expect, it } from 'vitest';
import { undoErrorText } from './undoLabels';

// Status 0 ignores the error text, 403 appends it if there is one, and 500 without a text falls
// back to the status.
it.each([
  [404, '', 'This change is no longer in the conversation — nothing to undo.'],
  [403, 'locked', "The server didn't allow the undo: locked"],
  [403, '', "The server didn't allow the undo."],
  [0, 'offline', 'No connection to Tolva. Nothing was undone.'],
  [500, '', "Couldn't undo: HTTP 500"],
])('explains why an undo failed with %i %j', (status, error, text) => {
  expect(undoErrorText(status, error)).toBe(text);
});

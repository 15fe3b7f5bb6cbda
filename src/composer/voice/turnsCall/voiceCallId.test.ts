/*
 * Checks that case and outer spaces do not change the id, and that a call id without usable
 * characters becomes "call".
 */
import { expect, it } from 'vitest';
import { voiceCallId } from './voiceCallId';

it.each([
  ['abc', 'abc', 'r19k-abc-ff39558fb064d619'],
  ['abc', ' ABC ', 'r19k-abc-ff39558fb064d619'],
  ['abc/def', 'x', expect.stringMatching(/^r19k-abcdef-[0-9a-f]{16}$/)],
  ['///', 'x', expect.stringMatching(/^r19k-call-[0-9a-f]{16}$/)],
])('builds the send id of %s and "%s"', (callId, phrase, id) => {
  expect(voiceCallId(callId, phrase)).toEqual(id);
});

/*
 * Checks the two pure functions that turn an engine response into an outcome or an account,
 * without rendering the hook or sending a request.
 */
import { expect, it } from 'vitest';
import { classifyLink, readPreview } from './useTelegramLink';

// Status 0 is neither a success nor one of the specially handled codes, so it ends as `error`.
it.each([
  [200, {}, 'done'],
  [200, { status: 'linked' }, 'done'],
  [200, { status: 'invalid' }, 'expired'],
  [200, { error: 'not_found' }, 'expired'],
  [200, { error: 'signin_required' }, 'signin'],
  [200, { error: 'something else' }, 'error'],
  [401, { error: 'expired' }, 'signin'],
  [410, {}, 'expired'],
  [500, {}, 'error'],
  [0, {}, 'error'],
])('classifies the link response %i %j', (status, body, outcome) => {
  expect(classifyLink(status, body)).toBe(outcome);
});

// An empty name is still a string and yields an account, while a missing one yields `unnamed`. A
// 404 means an expired code only together with `link_not_found`.
it.each([
  [200, { username: 'anna', firstName: 'Anna' }, { username: 'anna', firstName: 'Anna' }],
  [200, { username: '', firstName: '' }, { username: '', firstName: '' }],
  [404, { code: 'link_not_found' }, 'expired'],
  [410, {}, 'expired'],
  [401, {}, 'signin'],
  [403, { code: 'device_not_confirmed' }, 'unconfirmed'],
  [429, { code: 'too_many_tries' }, 'error'],
  [0, {}, 'error'],
  // Engines that cannot tell whose code it is.
  [200, {}, 'unnamed'],
  [404, { code: 'no_such_call' }, 'unnamed'],
  [405, {}, 'unnamed'],
])('reads whose code it is from the response %i %j', (status, body, result) => {
  expect(readPreview(status, body)).toEqual(result);
});

import { expect, it } from 'vitest';
import { classifyLink } from './useTelegramLink';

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

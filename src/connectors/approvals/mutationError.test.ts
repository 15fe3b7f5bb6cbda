import { expect, it } from 'vitest';
import { mutationErrorInfo } from './mutationError';

it.each([
  [401, undefined, 'session'],
  [403, 'connector_disabled', 'forbidden'],
  [409, undefined, 'conflict'],
  [410, undefined, 'expired'],
  [500, 'connector_disabled', 'network'],
  [0, undefined, 'network'],
])('classifies the error %s %s as %s', (status, code, kind) => {
  expect(mutationErrorInfo(status, code)).toMatchObject({ status, kind });
});

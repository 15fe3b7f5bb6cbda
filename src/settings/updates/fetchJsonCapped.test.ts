// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { fetchJsonCapped } from './fetchJsonCapped';

it('rejects a response that is too large', async () => {
  // The limit counts bytes: 127,999 two-byte letters plus two quotes make exactly 256,000, which
  // passes, while 255,999 plus two make 256,001.
  stubFetch(
    { body: JSON.stringify('я'.repeat(127_999)) },
    { body: JSON.stringify('a'.repeat(255_999)) },
  );
  expect((await fetchJsonCapped('/feed')).ok).toBe(true);
  await expect(fetchJsonCapped('/feed')).rejects.toThrow('too large');
});

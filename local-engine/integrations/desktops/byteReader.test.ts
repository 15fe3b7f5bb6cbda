/*
 * Checks that `ByteReader` joins a long message in a single pass.
 */
import { expect, test } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { ByteReader } from './byteReader';

test('reads a long message that arrives in very many chunks without copying it each time', async () => {
  const reader = new ByteReader();
  await expectSinglePass(async () => {
    const message = reader.read(4_000_000);
    for (let chunk = 0; chunk < 200_000; chunk += 1) reader.push(Buffer.alloc(21, chunk));
    // Chunk 0 fills bytes 0 to 20 and chunk 1 begins at 21. All chunks make 4,200,000 bytes, so
    // 200,000 remain.
    expect((await message).subarray(20, 23)).toEqual(Buffer.from([0, 1, 1]));
    expect(reader.readBuffered()).toHaveLength(200_000);
  });
});

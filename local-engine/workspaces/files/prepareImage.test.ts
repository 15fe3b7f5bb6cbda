import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import type { StoredFile } from './files';
import { MAX_IMAGE_BYTES, prepareImage } from './prepareImage';

const folder = mkdtempSync(join(tmpdir(), 'tolva-pictures-'));
afterAll(() => rmSync(folder, { recursive: true }));

function show(name: string, mime: string, content: Buffer) {
  const path = join(folder, name);
  writeFileSync(path, content);
  return prepareImage(path, { mime, bytes: content.length } as StoredFile, 'ada');
}
const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
const paint = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'red', noise } });

test('rotates a phone photo upright and reduces it to the size limit', async () => {
  const photo = await paint(4000, 3000).withMetadata({ orientation: 6 }).jpeg({ quality: 97 });
  const content = await photo.toBuffer();
  expect(content.length).toBeGreaterThan(8 * 1024 * 1024);
  const shown = await show('photo.jpg', 'image/jpeg', content);
  expect(shown?.image.length).toBeLessThan(MAX_IMAGE_BYTES);
  const { width, height, format } = await sharp(shown?.image).metadata();
  expect([width, height, format]).toEqual([1500, 2000, 'jpeg']);
});

test('keeps small and unreadable images, converts a very wide one and rejects HEIC', async () => {
  const small = await paint(20, 10).png().toBuffer();
  expect((await show('small.png', 'image/png', small))?.image).toEqual(small);
  const broken = Buffer.from('no picture');
  expect((await show('broken.png', 'image/png', broken))?.image).toEqual(broken);
  expect(await show('photo.heic', 'image/heic', broken)).toBeNull();
  const wide = await paint(3000, 10).png().toBuffer();
  expect((await show('wide.png', 'image/png', wide))?.mediaType).toBe('image/jpeg');
});

test('never renders an SVG drawing, even if it is declared as PNG', async () => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="5000" height="5000"></svg>';
  expect(await show('drawing.png', 'image/png', Buffer.from(drawing))).toBeNull();
});

test('many large pictures do not delay the compression of responses', async () => {
  const create = { width: 6000, height: 6000, channels: 3, background: 'red' } as const;
  const content = await sharp({ create }).png({ compressionLevel: 1 }).toBuffer();
  const pictures = Array.from({ length: 6 }, (_, index) =>
    show(`large${index}.png`, 'image/png', content),
  );
  await wait(100);
  const compressed = promisify(gzip)('A response').then(() => 'response');
  const first = await Promise.race([
    compressed,
    ...pictures.map((one) => one.then(() => 'picture')),
  ]);
  expect(first).toBe('response');
  await Promise.all(pictures);
});

/*
 * Runs prepareImage on files written to a temporary folder and compares what comes back with the
 * expected size, format or refusal. Most contents are generated with sharp, the rest are bytes
 * that are no picture. The module under test caches its results by path for as long as it is
 * loaded, so each picture here needs a file name of its own: a reused name would return the result
 * of an earlier test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { FairQueue } from '../../base/fairQueue';
import type { StoredFile } from './files';
import { MAX_IMAGE_BYTES, type PreparedImage, prepareImage } from './prepareImage';

const folder = mkdtempSync(join(tmpdir(), 'tolva-pictures-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * The cast is enough because the conversion reads only the type and the size of the stored file.
 */
function prepare(name: string, mime: string, content: Buffer) {
  const path = join(folder, name);
  writeFileSync(path, content);
  return prepareImage(path, { mime, bytes: content.length } as StoredFile, 'ada');
}
/**
 * Throws for a damaged picture, so that tests can read the fields directly. Null still gets
 * through, as it is the expected result for refused formats.
 */
async function show(name: string, mime: string, content: Buffer): Promise<PreparedImage | null> {
  const image = await prepare(name, mime, content);
  if (image === 'damaged') throw new Error('The image is damaged.');
  return image;
}
/**
 * Noise keeps the encoded files large. A plain red area would shrink to a few kilobytes and never
 * reach the size limit.
 */
const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
const paint = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'red', noise } });

test('rotates a phone photo upright and reduces it to the size limit', async () => {
  const photo = await paint(4000, 3000).withMetadata({ orientation: 6 }).jpeg({ quality: 97 });
  const content = await photo.toBuffer();
  expect(content.length).toBeGreaterThan(8 * 1024 * 1024);
  const shown = await show('photo.jpg', 'image/jpeg', content);
  expect(shown?.image.length).toBeLessThan(MAX_IMAGE_BYTES);
  // Orientation 6 means a quarter turn, so 4000 × 3000 is shown as 3000 × 4000. Halved to fit a
  // side of 2000, that gives 1500 × 2000.
  const { width, height, format } = await sharp(shown?.image).metadata();
  expect([width, height, format]).toEqual([1500, 2000, 'jpeg']);
});

test('keeps small images, converts a very wide one and rejects HEIC', async () => {
  const small = await paint(20, 10).png().toBuffer();
  expect((await show('small.png', 'image/png', small))?.image).toEqual(small);
  expect(await show('photo.heic', 'image/heic', Buffer.from('no picture'))).toBeNull();
  // Only the width of 3000 exceeds the limit here, which is enough for a conversion to JPEG.
  const wide = await paint(3000, 10).png().toBuffer();
  expect((await show('wide.png', 'image/png', wide))?.mediaType).toBe('image/jpeg');
});

/**
 * The first half still contains the header, so the size and format can be read although the pixels
 * are incomplete.
 */
const half = (content: Buffer) => content.subarray(0, content.length / 2);
/**
 * Four frames of 40 × 40 stacked in one column, one for each delay below. Only the first is sent.
 */
const film = sharp(Buffer.alloc(40 * 160 * 3, 'film'), {
  raw: { width: 40, height: 160, channels: 3, pageHeight: 40 },
});

// The last column is the size and format of the sent picture, or the problem. The type follows
// from the file name, so the last row declares a JPEG as PNG.
test.each<[string, () => Promise<Buffer>, string]>([
  ['half.jpg', () => paint(90, 60).jpeg().toBuffer().then(half), '90 × 60 jpeg'],
  ['half.png', () => paint(90, 60).png().toBuffer().then(half), '90 × 60 jpeg'],
  ['half.gif', () => paint(90, 60).gif().toBuffer().then(half), '90 × 60 jpeg'],
  ['half.webp', () => paint(90, 60).webp().toBuffer().then(half), 'damaged'],
  ['notes.png', async () => Buffer.from('Water the beans'), 'damaged'],
  ['empty.png', async () => Buffer.alloc(0), 'damaged'],
  ['film.gif', () => film.gif({ delay: [90, 90, 90, 90] }).toBuffer(), '40 × 40 jpeg'],
  ['print.jpg', () => paint(90, 60).toColourspace('cmyk').jpeg().toBuffer(), '90 × 60 jpeg'],
  ['really-jpeg.png', () => paint(90, 60).jpeg().toBuffer(), '90 × 60 jpeg'],
])('sends %s only as a whole picture that every provider accepts', async (name, create, sent) => {
  const mime = `image/${name.split('.')[1]?.replace('jpg', 'jpeg')}`;
  const prepared = await prepare(name, mime, await create());
  if (!prepared || prepared === 'damaged') {
    expect(prepared).toBe(sent);
    return;
  }
  // Decoding fails if a part is missing.
  const { info } = await sharp(prepared.image).toBuffer({ resolveWithObject: true });
  expect(`${info.width} × ${info.height} ${info.format}`).toBe(sent);
  expect(prepared.mediaType).toBe('image/jpeg');
  expect((await sharp(prepared.image).metadata()).space).toBe('srgb');
});

test('a picture is decoded only once, however many others are sent with it', async () => {
  const content = await paint(1200, 800).jpeg().toBuffer();
  const names = Array.from({ length: 20 }, (_, index) => `many${index}.jpg`);
  // Each intact small picture passes through the queue once, for the check that it is complete.
  // The second round must come from the cache, so 40 requests give 20 calls.
  const decode = vi.spyOn(FairQueue.prototype, 'run');
  const showAll = () => Promise.all(names.map((name) => show(name, 'image/jpeg', content)));
  await showAll();
  await showAll();
  expect(decode).toHaveBeenCalledTimes(names.length);
  decode.mockRestore();
});

// The content decides: sharp recognises the SVG despite its name and type, and the result is null
// before anything is rendered.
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
  // Gives the conversions time to start, so that the compression has to compete with them for
  // threads.
  await wait(100);
  const compressed = promisify(gzip)('A response').then(() => 'response');
  const first = await Promise.race([
    compressed,
    ...pictures.map((one) => one.then(() => 'picture')),
  ]);
  expect(first).toBe('response');
  // The remaining conversions must finish before the folder is deleted.
  await Promise.all(pictures);
});

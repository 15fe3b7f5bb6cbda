/*
 * Paints a picture pixel by pixel into raw RGB rows and packs them as a PNG. The hill outlines are
 * computed per column before the pixel loop, `mix` blends the colours, and `encodePng` compresses
 * the finished rows and wraps them in chunks. The same seed and size give the same pixels.
 */
import { promisify } from 'node:util';
import { crc32, deflate } from 'node:zlib';

type Colour = [number, number, number];

const mix = (from: Colour, to: Colour, share: number): Colour =>
  [0, 1, 2].map((part) => {
    const start = from[part] ?? 0;
    return start + ((to[part] ?? 0) - start) * Math.min(Math.max(share, 0), 1);
  }) as Colour;

const SKY: [Colour, Colour] = [
  [58, 76, 120],
  [246, 190, 140],
];
const SUN: Colour = [255, 246, 224];
const HILLS: Colour[] = [
  [150, 110, 120],
  [96, 78, 104],
  [52, 50, 78],
];

/** Draws a sunrise over hills, which differ with the seed. Simulates an image service. */
export function drawLandscape(seed: number, width = 800, height = 500): Promise<Buffer> {
  const rows = Buffer.alloc((width * 3 + 1) * height);
  const sun = { x: width * (0.25 + (seed % 5) / 10), y: height * 0.46, radius: height * 0.09 };
  const ridges = HILLS.map((_, layer) =>
    Array.from({ length: width }, (__, x) => {
      const wave = Math.sin(x / (150 - layer * 30) + seed * (layer + 1)) * 0.05;
      return height * (0.55 + layer * 0.14 + wave + Math.sin(x / 47 + seed + layer) * 0.012);
    }),
  );
  for (let y = 0; y < height; y += 1) {
    // `mix` clamps the share, so the sky keeps its last colour below 62% of the height.
    const sky = mix(SKY[0], SKY[1], y / (height * 0.62));
    const hills = HILLS.map((hill, layer) =>
      mix(hill, SKY[1], 0.3 - (y / height - 0.5) * (layer / 3)),
    );
    for (let x = 0; x < width; x += 1) {
      // `y` grows downwards and later layers lie in front, so the last ridge above the pixel wins.
      // If there is none, the index is -1, `hills[-1]` is undefined and the sky shows.
      const layer = ridges.findLastIndex((ridge) => y > (ridge[x] ?? 0));
      const distance = Math.hypot(x - sun.x, y - sun.y) / sun.radius;
      // Outside the disc the glow falls from 0.6 at the edge to zero at three radii.
      const light = distance < 1 ? 1 : 0.9 - distance * 0.3;
      const air = light > 0 ? mix(sky, SUN, light) : sky;
      rows.set(hills[layer] ?? air, y * (width * 3 + 1) + 1 + x * 3);
    }
  }
  return encodePng(rows, width, height);
}

/** Each row starts with a zero byte, and each pixel has three bytes. */
export async function encodePng(rows: Buffer, width: number, height: number): Promise<Buffer> {
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(height, 4);
  head.set([8, 2, 0, 0, 0], 8);
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    ...pngChunk('IHDR', head),
    ...pngChunk('IDAT', await promisify(deflate)(rows)),
    ...pngChunk('IEND', Buffer.alloc(0)),
  ]);
}

function pngChunk(name: string, data: Buffer): Buffer[] {
  const type = Buffer.from(name, 'latin1');
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  // The checksum covers the type and the data but not the length, so the CRC of the type is the
  // start value for the data.
  checksum.writeUInt32BE(crc32(data, crc32(type)));
  return [length, type, data, checksum];
}

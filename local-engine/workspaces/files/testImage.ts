import sharp from 'sharp';

/** Creates a PNG of about this size in bytes. Its noise cannot be compressed. */
export function createTestPng(bytes: number): Promise<Buffer> {
  const side = Math.ceil(Math.sqrt(bytes / 3));
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
  const create = { width: side, height: side, channels: 3, background: 'red', noise } as const;
  return sharp({ create }).png().toBuffer();
}

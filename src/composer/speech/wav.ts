/** The sample rate that every speech service accepts. */
export const SAMPLE_RATE = 16_000;

/**
 * The two factors differ because 16-bit integers range from -32768 to 32767. With 32768 for both,
 * a sample of 1 would overflow to -32768. The result can have a fraction, which `setInt16` cuts
 * off.
 */
export const toInt16 = (sample: number): number => {
  const value = Math.max(-1, Math.min(1, sample));
  return value < 0 ? value * 32_768 : value * 32_767;
};

/** Encodes samples as a WAV file with one channel and 16 bits. */
export function encodeWav(samples: Float32Array, rate = SAMPLE_RATE): ArrayBuffer {
  const size = samples.length * 2;
  const file = new DataView(new ArrayBuffer(44 + size));
  const write = (at: number, name: string) => {
    for (let i = 0; i < 4; i += 1) file.setUint8(at + i, name.charCodeAt(i));
  };
  write(0, 'RIFF');
  // Counts the bytes after this field: the file size without its first 8 bytes. Without samples it
  // is 36.
  file.setUint32(4, 36 + size, true);
  write(8, 'WAVE');
  write(12, 'fmt ');
  file.setUint32(16, 16, true);
  file.setUint16(20, 1, true);
  file.setUint16(22, 1, true);
  file.setUint32(24, rate, true);
  // Bytes per second: 16,000 samples of 2 bytes give 32,000.
  file.setUint32(28, rate * 2, true);
  file.setUint16(32, 2, true);
  file.setUint16(34, 16, true);
  write(36, 'data');
  file.setUint32(40, size, true);
  // The samples are little-endian like the header numbers, hence `true` in each call.
  samples.forEach((sample, i) => {
    file.setInt16(44 + i * 2, toInt16(sample), true);
  });
  return file.buffer;
}

export const wavBlob = (samples: Float32Array, rate = SAMPLE_RATE): Blob =>
  new Blob([encodeWav(samples, rate)], { type: 'audio/wav' });

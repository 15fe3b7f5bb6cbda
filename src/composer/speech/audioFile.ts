import { encodeWav, SAMPLE_RATE } from './wav';

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Detects the audio format from the file signature, because browsers label their recordings
 * differently.
 */
export function sniffAudioMime(bytes: Uint8Array, declared: string): string {
  const readAscii = (from: number, to: number) =>
    String.fromCharCode(...bytes.subarray(Math.min(from, bytes.length), to));
  if (readAscii(0, 4) === 'RIFF' && readAscii(8, 12) === 'WAVE') return 'audio/wav';
  if (readAscii(0, 4) === 'OggS') return 'audio/ogg';
  if (readAscii(0, 4) === '\x1a\x45\xdf\xa3') return 'audio/webm';
  if (readAscii(4, 8) === 'ftyp') return 'audio/mp4';
  return declared.split(';')[0]?.trim().toLowerCase() || 'application/octet-stream';
}

export function toBase64(bytes: Bytes): string {
  const parts: string[] = [];
  // `apply` is many times faster than spreading the bytes. The chunks stay below the maximum
  // number of arguments of a call.
  for (let at = 0; at < bytes.length; at += 0x8000) {
    const part = bytes.subarray(at, at + 0x8000) as unknown as number[];
    parts.push(String.fromCharCode.apply(null, part));
  }
  return btoa(parts.join(''));
}

export const readBytes = async (file: Blob): Promise<Bytes> =>
  new Uint8Array(await file.arrayBuffer());

export const blobToBase64 = async (file: Blob): Promise<string> => toBase64(await readBytes(file));

/** Converts a recording to WAV, which every speech service accepts. */
export async function audioToWav16k(audio: Blob): Promise<Blob> {
  if (audio.type === 'audio/wav') return audio;
  if (/^audio\/(x-wav|wave?)/i.test(audio.type)) return new Blob([audio], { type: 'audio/wav' });
  if (typeof OfflineAudioContext === 'undefined') throw new Error('audio decoding unavailable');
  const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE);
  const decoded = await decoder.decodeAudioData(await audio.arrayBuffer());
  const frames = Math.max(1, Math.ceil(decoded.duration * SAMPLE_RATE));
  const mixer = new OfflineAudioContext(1, frames, SAMPLE_RATE);
  const source = mixer.createBufferSource();
  source.buffer = decoded;
  source.connect(mixer.destination);
  source.start();
  const mixed = await mixer.startRendering();
  return new Blob([encodeWav(mixed.getChannelData(0))], { type: 'audio/wav' });
}

const getFileExtension = (type: string): string => {
  if (type.includes('wav')) return 'wav';
  if (type.includes('ogg')) return 'ogg';
  return type.includes('mp4') ? 'm4a' : 'webm';
};

/** Returns a recording as a file that can be attached to a message. */
export function toAttachableFile(recording: Blob): File {
  const { type } = recording;
  const name = `dictation-${Date.now()}.${getFileExtension(type)}`;
  return new File([recording], name, { type: type || 'audio/webm' });
}

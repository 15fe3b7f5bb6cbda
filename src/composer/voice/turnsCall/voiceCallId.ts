export const normalizePhrase = (phrase: string): string => phrase.replace(/\s+/g, ' ').trim();

const toHex = (value: number): string => (value >>> 0).toString(16).padStart(8, '0');

/** Combines two 32-bit hashes of the text, which makes collisions very unlikely. */
function phraseHash(text: string): string {
  let first = 2_166_136_261;
  let second = 1_523_705_862;
  for (let i = 0; i < text.length; i += 1) {
    const unit = text.charCodeAt(i);
    first = Math.imul(first ^ unit, 16_777_619);
    second = Math.imul(second ^ unit ^ (i & 255), 1_540_483_477);
  }
  return toHex(first) + toHex(second);
}

/**
 * Returns the send id of a phrase. The same text in the same call has the same id, so the chat
 * receives it only once.
 */
export function voiceCallId(callId: string, phrase: string): string {
  const call = callId.replace(/[^\w-]/g, '').slice(0, 40) || 'call';
  const text = normalizePhrase(phrase).toLowerCase();
  return `r19k-${call}-${phraseHash(`${callId}\0${text}`)}`.slice(0, 80);
}

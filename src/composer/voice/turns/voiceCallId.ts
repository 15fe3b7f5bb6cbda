export const normalizePhrase = (phrase: string): string => phrase.replace(/\s+/g, ' ').trim();

const asHex = (value: number): string => (value >>> 0).toString(16).padStart(8, '0');

/** Two short sums over the same text, so that two phrases hardly ever share one. */
function phraseHash(text: string): string {
  let first = 2_166_136_261;
  let second = 1_523_705_862;
  for (let i = 0; i < text.length; i += 1) {
    const unit = text.charCodeAt(i);
    first = Math.imul(first ^ unit, 16_777_619);
    second = Math.imul(second ^ unit ^ (i & 255), 1_540_483_477);
  }
  return asHex(first) + asHex(second);
}

/** The send id of a phrase: the same words in the same call reach the chat once. */
export function voiceCallId(callId: string, phrase: string): string {
  const call = callId.replace(/[^\w-]/g, '').slice(0, 40) || 'call';
  const words = normalizePhrase(phrase).toLowerCase();
  return `r19k-${call}-${phraseHash(`${callId}\0${words}`)}`.slice(0, 80);
}

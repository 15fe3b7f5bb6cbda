/** Creates an id that only the frame and its host page know. */
export function createNonce(source: Partial<Crypto> | undefined = globalThis.crypto): string {
  if (source?.randomUUID) return source.randomUUID();
  if (source?.getRandomValues) {
    const bytes = source.getRandomValues(new Uint8Array(16));
    return [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  }
  return `n${Date.now().toString(36)}${Math.random().toString(36).slice(2)}`;
}

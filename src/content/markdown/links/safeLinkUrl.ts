const maxLength = 2048;
// biome-ignore lint/suspicious/noControlCharactersInRegex: URLs with control characters are unsafe
const unsafeCharacter = /[\u0000-\u0020\u007f"<>`\\]/;
const mailAddress = /^mailto:[^@\s]+@[^@\s]+$/i;

/**
 * Returns the URL if it is safe to open, else undefined. Only web pages and mail addresses are
 * allowed. Apostrophes are encoded, so that the URL can be used inside quotation marks.
 */
export function safeLinkUrl(text: string): string | undefined {
  const address = text.trim().replaceAll("'", '%27');
  if (!address || address.length > maxLength || unsafeCharacter.test(address)) return undefined;
  if (!/^(?:https?:\/\/|mailto:)/i.test(address) || !URL.canParse(address)) return undefined;
  const { protocol, host } = new URL(address);
  if (protocol === 'mailto:') {
    return mailAddress.test(address.replace(/\?.*$/s, '')) ? address : undefined;
  }
  return host ? address : undefined;
}

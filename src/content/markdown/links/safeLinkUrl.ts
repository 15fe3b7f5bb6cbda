const longest = 2048;
// biome-ignore lint/suspicious/noControlCharactersInRegex: an address with these is a trick
const unsafeCharacter = /[\u0000-\u0020\u007f"<>`\\]/;
const mailAddress = /^mailto:[^@\s]+@[^@\s]+$/i;

/** The address, as written but for apostrophes, when a click on it can do no harm: web pages and mail only. */
export function safeLinkUrl(text: string): string | undefined {
  const address = text.trim().replaceAll("'", '%27');
  if (!address || address.length > longest || unsafeCharacter.test(address)) return undefined;
  if (!/^(?:https?:\/\/|mailto:)/i.test(address) || !URL.canParse(address)) return undefined;
  const { protocol, host } = new URL(address);
  if (protocol === 'mailto:') {
    return mailAddress.test(address.replace(/\?.*$/s, '')) ? address : undefined;
  }
  return host ? address : undefined;
}

/** Replaces the Mac key symbols in a text, such as ⌘, with the key names of this computer. */
export function formatShortcut(text: string, platform = globalThis.navigator?.platform): string {
  if (/mac|iphone|ipad/i.test(platform ?? '')) return text;
  return text
    .replace(/(?:⌘⇧|⇧⌘) ?/g, 'Ctrl+Shift+')
    .replace(/⌘ ?/g, 'Ctrl+')
    .replace(/⇧ ?/g, 'Shift+')
    .replace(/↵/g, 'Enter');
}

/** The keys of a shortcut as they are named on this computer: texts give those of a Mac. */
export function keysHere(text: string, platform = globalThis.navigator?.platform): string {
  if (/mac|iphone|ipad/i.test(platform ?? '')) return text;
  return text
    .replace(/(?:⌘⇧|⇧⌘) ?/g, 'Ctrl+Shift+')
    .replace(/⌘ ?/g, 'Ctrl+')
    .replace(/⇧ ?/g, 'Shift+')
    .replace(/↵/g, 'Enter');
}

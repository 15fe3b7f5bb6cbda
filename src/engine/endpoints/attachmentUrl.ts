/** Where the page can show or play a stored attachment; null for any other file. */
export function attachmentUrl(path: string): string | null {
  const name = path.slice(path.lastIndexOf('/') + 1);
  const isServed = /^[a-z0-9-]+\.(png|jpg|gif|webp|mp3|wav)$/i.test(name);
  return isServed ? `/api/attachments/${encodeURIComponent(name)}` : null;
}

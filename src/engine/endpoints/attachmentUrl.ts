/** Returns the URL of an attachment that the page can show or play, or null for other files. */
export function attachmentUrl(path: string): string | null {
  const name = path.slice(path.lastIndexOf('/') + 1);
  const isServed = /^[a-z0-9-]+\.(png|jpg|gif|webp|mp3|wav)$/i.test(name);
  return isServed ? `/api/attachments/${encodeURIComponent(name)}` : null;
}

export interface ClipboardContent {
  html: string;
  plain: string;
}

type PlainWriter = (text: string) => Promise<boolean>;

async function writeItem(content: Promise<ClipboardContent>): Promise<boolean> {
  if (typeof ClipboardItem !== 'function' || !navigator.clipboard?.write) return false;
  const html = content.then((made) => new Blob([made.html], { type: 'text/html' }));
  const plain = content.then((made) => new Blob([made.plain], { type: 'text/plain' }));
  // A browser that refuses the item does not look at its parts.
  for (const part of [html, plain]) part.catch(() => undefined);
  try {
    await navigator.clipboard.write([
      new ClipboardItem({ 'text/html': html, 'text/plain': plain }),
    ]);
    return true;
  } catch {
    return false;
  }
}

/** Copies formatted text with its plain twin, or only the plain text where more is not possible. */
export async function writeRichClipboardSeq59(
  content: ClipboardContent,
  writePlain: PlainWriter,
): Promise<boolean> {
  return (await writeItem(Promise.resolve(content))) || writePlain(content.plain);
}

/**
 * The same for content that is still being made. Browsers allow a copy only as an answer to a
 * click, so the writing begins at once and waits for its content.
 */
export async function writeRichClipboardLazy(
  produce: () => Promise<ClipboardContent>,
  writePlain: PlainWriter,
  fallback: string,
): Promise<boolean> {
  const content = produce().catch(() => null);
  const made = content.then((ready) => ready ?? Promise.reject(new Error('Nothing to copy.')));
  made.catch(() => undefined);
  if (await writeItem(made)) return true;
  return writePlain((await content)?.plain || fallback);
}

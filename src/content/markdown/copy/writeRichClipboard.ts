export interface ClipboardContent {
  html: string;
  plain: string;
}

type PlainWriter = (text: string) => Promise<boolean>;

async function writeClipboardItem(content: Promise<ClipboardContent>): Promise<boolean> {
  if (typeof ClipboardItem !== 'function' || !navigator.clipboard?.write) return false;
  const html = content.then((made) => new Blob([made.html], { type: 'text/html' }));
  const plain = content.then((made) => new Blob([made.plain], { type: 'text/plain' }));
  // Ignores errors of these promises here. If the browser rejects the clipboard item, they are
  // never awaited and would cause unhandled rejections.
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

/**
 * Copies HTML together with plain text, or only the plain text if the browser does not support
 * HTML.
 */
export async function writeRichClipboardSeq59(
  content: ClipboardContent,
  writePlain: PlainWriter,
): Promise<boolean> {
  return (await writeClipboardItem(Promise.resolve(content))) || writePlain(content.plain);
}

/**
 * Like `writeRichClipboardSeq59`, for content that is created asynchronously. Browsers only allow
 * clipboard access right after a click, so the write starts at once with a promise.
 */
export async function writeRichClipboardLazy(
  createContent: () => Promise<ClipboardContent>,
  writePlain: PlainWriter,
  fallback: string,
): Promise<boolean> {
  const content = createContent().catch(() => null);
  const requiredContent = content.then(
    (ready) => ready ?? Promise.reject(new Error('Nothing to copy.')),
  );
  requiredContent.catch(() => undefined);
  if (await writeClipboardItem(requiredContent)) return true;
  return writePlain((await content)?.plain || fallback);
}

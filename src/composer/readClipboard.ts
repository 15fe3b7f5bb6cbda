/**
 * Collects images and plain text from the clipboard, falling back to a text-only read when the
 * full read throws.
 */
interface ClipboardContent {
  images: File[];
  text: string;
}

async function readImagesAndText(): Promise<ClipboardContent> {
  const images: File[] = [];
  const texts: string[] = [];
  for (const item of await navigator.clipboard.read()) {
    // Takes one image type per item, so a picture offered in several formats is added once.
    const imageType = item.types.find((type) => type.startsWith('image/'));
    if (imageType) {
      // Drops the six characters of "image/", so "image/png" gives the extension "png".
      const name = `clipboard-${Date.now()}.${imageType.slice(6) || 'png'}`;
      images.push(new File([await item.getType(imageType)], name, { type: imageType }));
    }
    // Not an else branch, because one item can carry both an image and text.
    if (item.types.includes('text/plain')) {
      texts.push(await (await item.getType('text/plain')).text());
    }
  }
  return { images, text: texts.join('\n') };
}

/** Reads the clipboard. Some browsers provide only its text. */
export async function readClipboard(): Promise<ClipboardContent> {
  try {
    return await readImagesAndText();
  } catch {
    // A failure of this second read reaches the caller.
    return { images: [], text: await navigator.clipboard.readText() };
  }
}

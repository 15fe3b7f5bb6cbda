interface Clipping {
  images: File[];
  text: string;
}

async function readEverything(): Promise<Clipping> {
  const images: File[] = [];
  const texts: string[] = [];
  for (const item of await navigator.clipboard.read()) {
    const imageType = item.types.find((type) => type.startsWith('image/'));
    if (imageType) {
      const name = `clipboard-${Date.now()}.${imageType.slice(6) || 'png'}`;
      images.push(new File([await item.getType(imageType)], name, { type: imageType }));
    }
    if (item.types.includes('text/plain')) {
      texts.push(await (await item.getType('text/plain')).text());
    }
  }
  return { images, text: texts.join('\n') };
}

/** Some browsers give out the text only. */
export async function readClipboard(): Promise<Clipping> {
  try {
    return await readEverything();
  } catch {
    return { images: [], text: await navigator.clipboard.readText() };
  }
}

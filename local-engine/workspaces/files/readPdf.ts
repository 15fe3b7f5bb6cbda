/** Returns the text of a PDF page by page, or null if the file cannot be opened or has no text. */
export async function readPdf(content: Uint8Array): Promise<string | null> {
  // Loaded on demand, because the library is large and rarely needed.
  const { extractText, getDocumentProxy } = await import('unpdf');
  try {
    const pdf = await getDocumentProxy(new Uint8Array(content), { verbosity: 0 });
    try {
      const { text } = await extractText(pdf, { mergePages: false });
      if (!text.some((page) => page.trim())) return null;
      return text.map((page, index) => `[Page ${index + 1}]\n${page.trim()}`).join('\n\n');
    } finally {
      await pdf.loadingTask.destroy();
    }
  } catch {
    return null;
  }
}

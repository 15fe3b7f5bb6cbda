/** The text of a PDF, page by page; null when it cannot be opened or shows only pictures. */
export async function readPdf(content: Uint8Array): Promise<string | null> {
  // Large, and needed by few.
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

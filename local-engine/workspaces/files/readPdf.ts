/** Why a PDF cannot be opened. */
export type PdfProblem = 'locked' | 'damaged';

const problems: Record<string, PdfProblem> = {
  PasswordException: 'locked',
  InvalidPDFException: 'damaged',
};

/** The text of a PDF begins with its first page, so it can never be one of the problems. */
export const isPdfProblem = (read: string): read is PdfProblem =>
  Object.values(problems).some((problem) => problem === read);

/**
 * Returns the text of a PDF page by page, the problem if nobody can open it, or null if it has no
 * text.
 */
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
  } catch (error) {
    return (error instanceof Error && problems[error.name]) || null;
  }
}

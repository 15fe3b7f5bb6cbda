/*
 * Has the page fetch its own PDF, hands the content as base64 to a subprocess and returns the text
 * found there. Null from the page means that it shows no PDF, and an empty string stands for a
 * failure. Failures end in a fixed sentence instead of an error, while an abort throws.
 */
import type { Page } from 'playwright-core';
import { readInSubprocess } from '../../base/readInSubprocess';
import type { Workspace } from '../../context';
import { isPdfProblem } from '../../workspaces/files/readPdf';

const MAX_PDF_BYTES = 30 * 1024 * 1024;
const FETCH_TIMEOUT_MS = 15_000;

/**
 * Returns the text of a PDF that the browser shows, or null for any other page. The page itself
 * fetches the file again, so that the browser's network rules and sign-ins apply.
 */
export async function readPdfPage(
  { settings, accountId }: Workspace,
  page: Page,
  signal: AbortSignal,
): Promise<string | null> {
  const fetching = page.evaluate(
    async ({ largest, within }) => {
      if (document.contentType !== 'application/pdf') return null;
      const response = await fetch(location.href, {
        cache: 'force-cache',
        signal: AbortSignal.timeout(within),
      });
      const content = await response.blob();
      if (!response.ok || content.size > largest) return '';
      return new Promise<string>((resolve) => {
        const reader = new FileReader();
        // A data URL has the form `data:application/pdf;base64,AAAA`: the file is what follows the
        // comma, and base64 has none itself.
        reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
        reader.readAsDataURL(content);
      });
    },
    { largest: MAX_PDF_BYTES, within: FETCH_TIMEOUT_MS },
  );
  // The limit inside the page ends only the fetch. This one also covers a page that does not
  // answer, and `unref` lets the process exit meanwhile.
  const timeout = new Promise<string>((resolve) =>
    setTimeout(resolve, FETCH_TIMEOUT_MS, '').unref(),
  );
  const content = await Promise.race([fetching.catch(() => ''), timeout]);
  signal.throwIfAborted();
  if (content === null) return null;
  const reading = { as: 'pdf', accountId, content: Buffer.from(content, 'base64') } as const;
  const text = content && (await readInSubprocess(settings.readerPath, reading).catch(() => ''));
  return text && !isPdfProblem(text)
    ? text
    : '(a PDF without text that can be read: tell the user so, or look at a picture of it)';
}

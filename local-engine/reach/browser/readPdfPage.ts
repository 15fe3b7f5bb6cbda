import type { Page } from 'playwright-core';
import { readApart } from '../../base/readApart';
import type { Workspace } from '../../context';

const LARGEST = 30 * 1024 * 1024;
const COMES_WITHIN = 15_000;

/** What a PDF says that the browser shows, which has no elements like a page; null for any other page.
 * The page itself asks for it again, so it comes from where the browser may go, with its sign-ins. */
export async function readPdfPage(
  { settings, accountId }: Workspace,
  page: Page,
  signal: AbortSignal,
): Promise<string | null> {
  const fetching = page.evaluate(
    async ({ largest, within }) => {
      if (document.contentType !== 'application/pdf') return null;
      const answer = await fetch(location.href, {
        cache: 'force-cache',
        signal: AbortSignal.timeout(within),
      });
      const content = await answer.blob();
      if (!answer.ok || content.size > largest) return '';
      return new Promise<string>((resolve) => {
        const reader = new FileReader();
        reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
        reader.readAsDataURL(content);
      });
    },
    { largest: LARGEST, within: COMES_WITHIN },
  );
  const late = new Promise<string>((resolve) => setTimeout(resolve, COMES_WITHIN, '').unref());
  const content = await Promise.race([fetching.catch(() => ''), late]);
  signal.throwIfAborted();
  if (content === null) return null;
  const reading = { as: 'pdf', accountId, content: Buffer.from(content, 'base64') } as const;
  const text = content && (await readApart(settings.readerPath, reading).catch(() => ''));
  return (
    text || '(a PDF without text that can be read: tell the user so, or look at a picture of it)'
  );
}

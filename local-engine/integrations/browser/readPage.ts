import type { Page } from 'playwright-core';
import { letOthersPass } from '../../base/letOthersPass';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { formatPage, type PageNode } from './formatPage';
import { readPdfPage } from './readPdfPage';
import type { Tab } from './tab';

export const PAGE_TIMEOUT_MS = scaleTimeout(10_000);
const HIDDEN = '(hidden)';

const findFilledFields = (parts: (PageNode | string)[]): PageNode[] =>
  parts.flatMap((part) => {
    if (typeof part === 'string') return [];
    const isField = part.role === 'textbox' && part.ref !== undefined && part.text !== undefined;
    return [...(isField ? [part] : []), ...findFilledFields(part.children ?? [])];
  });

async function hideSecrets(page: Page, parts: (PageNode | string)[]): Promise<void> {
  const hide = async (field: PageNode) => {
    const isSecret = await page
      .getByRef(field.ref ?? '')
      .evaluate(
        (element) =>
          (element as HTMLInputElement).type === 'password' ||
          /password|one-time-code|cc-/.test(element.getAttribute('autocomplete') ?? '') ||
          /otp|2fa|mfa/i.test((element as HTMLInputElement).name),
        undefined,
        { timeout: PAGE_TIMEOUT_MS },
      )
      .catch(() => true);
    if (isSecret) field.text = HIDDEN;
  };
  await Promise.all(findFilledFields(parts).map(hide));
}

/** Returns the text of a page, with a reference for every element that can be used. */
export async function readPage(w: Workspace, { page }: Tab, signal: AbortSignal): Promise<string> {
  const options = { mode: 'ai', timeout: PAGE_TIMEOUT_MS, signal } as const;
  const parts = (await page.ariaSnapshotJSON(options)) as unknown as PageNode[];
  await letOthersPass(20);
  await hideSecrets(page, parts);
  return formatPage(parts) || ((await readPdfPage(w, page, signal)) ?? '');
}

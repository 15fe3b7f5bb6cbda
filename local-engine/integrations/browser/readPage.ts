import type { Page } from 'playwright-core';
import { letOthersPass } from '../../base/letOthersPass';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { fieldRoles, formatPage, type PageNode } from './formatPage';
import { readPdfPage } from './readPdfPage';
import { isSecretField } from './secretFields';
import { listElements } from './seenElements';
import type { Tab } from './tab';

export const PAGE_TIMEOUT_MS = scaleTimeout(10_000);
export const HIDDEN = '(hidden)';

const findFilledFields = (parts: (PageNode | string)[]): PageNode[] =>
  parts.flatMap((part) => {
    if (typeof part === 'string') return [];
    const isField = part.ref ? fieldRoles.has(part.role) : part.role === 'textbox';
    return [
      ...(isField && part.text !== undefined ? [part] : []),
      ...findFilledFields(part.children ?? []),
    ];
  });

async function hideSecrets(page: Page, parts: (PageNode | string)[]): Promise<void> {
  const hide = async (field: PageNode) => {
    // A field that cannot be used at the moment has no reference by which it could be checked.
    const isSecret =
      !field.ref ||
      (await isSecretField(page.getByRef(field.ref), PAGE_TIMEOUT_MS).catch(() => true));
    if (isSecret) field.text = HIDDEN;
  };
  await Promise.all(findFilledFields(parts).map(hide));
}

/** Reads the accessibility tree of a page. Only models may not read what its secret fields hold. */
export async function readSnapshot(page: Page, signal?: AbortSignal): Promise<PageNode[]> {
  const options = { mode: 'ai', timeout: PAGE_TIMEOUT_MS, signal } as const;
  return (await page.ariaSnapshotJSON(options)) as unknown as PageNode[];
}

/** Reads the accessibility tree of a page, without what its secret fields hold. */
export async function readPageNodes(page: Page, signal?: AbortSignal): Promise<PageNode[]> {
  const parts = await readSnapshot(page, signal);
  await letOthersPass(20);
  await hideSecrets(page, parts);
  return parts;
}

/** Returns the text of a page, with a reference for every element that can be used. */
export async function readPage(w: Workspace, tab: Tab, signal: AbortSignal): Promise<string> {
  const { documentId } = tab;
  const parts = await readPageNodes(tab.page, signal);
  tab.setRead(listElements(parts), documentId);
  return formatPage(parts) || ((await readPdfPage(w, tab.page, signal)) ?? '');
}

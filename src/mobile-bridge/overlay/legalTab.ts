/*
 * Draws the tab with the legal documents: it returns at once with a loading text, then fills in
 * the chosen document when its request ends.
 */
import { createButton, createElement } from './createElement';
import type { Texts } from './overlayTexts';

export type LegalDocument = 'LICENSE' | 'THIRD_PARTY_NOTICES';

/**
 * Holds only texts that arrived with a success status, so a failed request is tried again the next
 * time the tab is drawn.
 */
const loaded = new Map<LegalDocument, string>();

/**
 * Failures come back as readable text instead of a rejection, which is why the caller can do
 * without a `catch`.
 */
async function loadLegalDocument(name: LegalDocument): Promise<string> {
  const cached = loaded.get(name);
  if (cached !== undefined) return cached;
  try {
    const response = await fetch(`/${name}`);
    if (!response.ok) return `${name}: HTTP ${response.status}`;
    const text = await response.text();
    loaded.set(name, text);
    return text;
  } catch {
    return `${name}: Unable to read bundled legal notice.`;
  }
}

export function createLegalTab(
  texts: Texts,
  chosen: LegalDocument,
  choose: (name: LegalDocument) => void,
): HTMLElement {
  const text = createElement('pre', 'tm1-legal-pre', { tabIndex: 0 }, texts.loadingLegal);
  void loadLegalDocument(chosen).then((content) => {
    text.textContent = content;
  });
  const createChip = (name: LegalDocument, label: string) =>
    createButton('tm1-chip', label, () => choose(name), name === chosen);
  return createElement(
    'div',
    'tm1-body',
    {},
    createElement('h3', 'tm1-h3', {}, texts.aboutHeadline),
    createElement('p', 'tm1-foot', {}, texts.aboutMeta),
    createElement(
      'div',
      'tm1-presets',
      {},
      createChip('LICENSE', texts.viewLicense),
      createChip('THIRD_PARTY_NOTICES', texts.viewNotices),
    ),
    text,
  );
}

import { draw, drawButton } from './draw';
import type { Texts } from './texts';

export type LegalDocument = 'LICENSE' | 'THIRD_PARTY_NOTICES';

const loaded = new Map<LegalDocument, string>();

async function loadLegalDocument(name: LegalDocument): Promise<string> {
  const known = loaded.get(name);
  if (known !== undefined) return known;
  try {
    const answer = await fetch(`/${name}`);
    if (!answer.ok) return `${name}: HTTP ${answer.status}`;
    const text = await answer.text();
    loaded.set(name, text);
    return text;
  } catch {
    return `${name}: Unable to read bundled legal notice.`;
  }
}

export function drawLegalTab(
  texts: Texts,
  chosen: LegalDocument,
  choose: (name: LegalDocument) => void,
): HTMLElement {
  const text = draw('pre', 'tm1-legal-pre', { tabIndex: 0 }, texts.loadingLegal);
  void loadLegalDocument(chosen).then((content) => {
    text.textContent = content;
  });
  const chip = (name: LegalDocument, label: string) =>
    drawButton('tm1-chip', label, () => choose(name), name === chosen);
  return draw(
    'div',
    'tm1-body',
    {},
    draw('h3', 'tm1-h3', {}, texts.aboutHeadline),
    draw('p', 'tm1-foot', {}, texts.aboutMeta),
    draw(
      'div',
      'tm1-presets',
      {},
      chip('LICENSE', texts.viewLicense),
      chip('THIRD_PARTY_NOTICES', texts.viewNotices),
    ),
    text,
  );
}

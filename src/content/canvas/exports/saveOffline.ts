import { detectSandboxLibs } from '../../../engine/sandbox/libraries';
import { translate } from '../../../i18n/translate';
import { exportOfflineHtml } from '../offlineFile';
import type { PanelFacts } from '../panel/panelFacts';
import { buildCanvasSrcdoc } from '../srcdoc';

/** The artifact as a page of its own; there is none of a diagram that is not drawn. */
export function stillPage({
  artifact: { kind, code },
  drawing,
}: Pick<PanelFacts, 'artifact' | 'drawing'>): string | null {
  return kind === 'mermaid' && !drawing ? null : buildCanvasSrcdoc(kind, code, drawing ?? '');
}

/** Saves the artifact as one file that needs no network, and tells what is missing in it. */
export async function saveOffline(
  facts: Pick<PanelFacts, 'artifact' | 'drawing' | 'notify'>,
  fileName: string,
  title: string,
): Promise<void> {
  const { artifact, notify } = facts;
  const isPage = artifact.kind === 'html';
  const html = isPage ? artifact.code : stillPage(facts);
  if (html === null) throw new Error('The diagram is not drawn.');
  const libraries = isPage ? detectSandboxLibs(html) : [];
  const { missing } = await exportOfflineHtml(fileName, html, title, libraries);
  if (missing === 0) return;
  notify(
    translate(
      'Файл сохранён без сети; не вшито библиотек: {value0} — эти части в файле не заработают',
      { value0: missing },
    ),
  );
}

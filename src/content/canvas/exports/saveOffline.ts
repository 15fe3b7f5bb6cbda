import { detectSandboxLibs } from '../../../engine/sandbox/libraries';
import { translate } from '../../../i18n/translate';
import { exportOfflineHtml } from '../exportOfflineHtml';
import type { PanelContext } from '../panel/panelContext';
import { buildCanvasSrcdoc } from '../srcdoc';

/** Returns the artifact as an HTML document, or null if its diagram has not been rendered. */
export function buildStaticPage({
  artifact: { kind, code },
  diagramSvg,
}: Pick<PanelContext, 'artifact' | 'diagramSvg'>): string | null {
  return kind === 'mermaid' && !diagramSvg ? null : buildCanvasSrcdoc(kind, code, diagramSvg ?? '');
}

/**
 * Saves the artifact as one HTML file that works without a network, and notifies the user if
 * libraries are missing in it.
 */
export async function saveOffline(
  context: Pick<PanelContext, 'artifact' | 'diagramSvg' | 'notify'>,
  fileName: string,
  title: string,
): Promise<void> {
  const { artifact, notify } = context;
  const isPage = artifact.kind === 'html';
  const html = isPage ? artifact.code : buildStaticPage(context);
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

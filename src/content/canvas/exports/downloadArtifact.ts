/*
 * Picks the file content and MIME type by the artifact's kind and starts the download. Pages go
 * through the offline export, while the other kinds are saved directly as text.
 */
import { downloadText } from '../../code/downloadText';
import { artifactFileName, firstTableHtml } from '../artifacts';
import type { PanelContext } from '../panel/panelContext';
import { saveOffline } from './saveOffline';

const createTablePage = (code: string): string =>
  `<!doctype html><html><head><meta charset="utf-8"><title>Tolva</title></head><body>${firstTableHtml(code)}</body></html>`;

/** Saves the artifact in the file format of its kind. */
export async function downloadArtifact(context: PanelContext): Promise<void> {
  const { artifact, diagramSvg } = context;
  const { kind, code } = artifact;
  const name = artifactFileName(artifact);
  // For the remaining kinds, the rendered diagram is preferred. Without one, the source is saved,
  // and `name.svg` becomes `name.mmd`.
  if (kind === 'html') await saveOffline(context, name, 'Tolva');
  else if (kind === 'table') downloadText(name, createTablePage(code), 'text/html;charset=utf-8');
  else if (kind === 'svg') downloadText(name, code, 'image/svg+xml');
  else if (diagramSvg) downloadText(name, diagramSvg, 'image/svg+xml');
  else downloadText(name.replace(/\.svg$/, '.mmd'), code);
}

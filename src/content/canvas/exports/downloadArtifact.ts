import { downloadText } from '../../code/downloadText';
import { artifactFileName, firstTableHtml } from '../artifacts';
import type { PanelFacts } from '../panel/panelFacts';
import { saveOffline } from './saveOffline';

const tablePage = (code: string): string =>
  `<!doctype html><html><head><meta charset="utf-8"><title>Tolva</title></head><body>${firstTableHtml(code)}</body></html>`;

/** Saves the artifact itself, each kind in its own format. */
export async function downloadArtifact(facts: PanelFacts): Promise<void> {
  const { artifact, drawing } = facts;
  const { kind, code } = artifact;
  const name = artifactFileName(artifact);
  if (kind === 'html') await saveOffline(facts, name, 'Tolva');
  else if (kind === 'table') downloadText(name, tablePage(code), 'text/html;charset=utf-8');
  else if (kind === 'svg') downloadText(name, code, 'image/svg+xml');
  else if (drawing) downloadText(name, drawing, 'image/svg+xml');
  else downloadText(name.replace(/\.svg$/, '.mmd'), code);
}

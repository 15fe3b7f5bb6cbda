/**
 * Maps a code block's label to an artifact kind, ignoring case and outer spaces, so ` HTM ` gives
 * `html`; inherited names such as `constructor` give undefined.
 */
export type ArtifactKind = 'html' | 'svg' | 'mermaid' | 'table';

const fenceKinds: Record<string, ArtifactKind> = {
  html: 'html',
  htm: 'html',
  xhtml: 'html',
  svg: 'svg',
  'image/svg+xml': 'svg',
  mermaid: 'mermaid',
  mmd: 'mermaid',
};

export function fenceKind(info: string): ArtifactKind | undefined {
  const language = info.trim().toLowerCase();
  return Object.hasOwn(fenceKinds, language) ? fenceKinds[language] : undefined;
}

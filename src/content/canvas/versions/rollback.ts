import { readJson, tabStorage } from '../../../engine/deviceStorage';
import type { Language } from '../../../i18n/translate';
import { type ArtifactKind, type CanvasArtifact, canvasEditPrompt } from '../artifacts';

const KEY = 'tolva.canvas.pin.seq77';

function readPins(): Map<string, unknown> {
  const stored = readJson(tabStorage, KEY);
  return new Map(typeof stored === 'object' && stored !== null ? Object.entries(stored) : []);
}

/** Returns the id of the artifact that the user has rolled back to, for this thread and kind. */
export function readCanvasPin(threadKey: string, kind: ArtifactKind): string | undefined {
  const pinned = readPins().get(`${threadKey}:${kind}`);
  return typeof pinned === 'string' ? pinned : undefined;
}

export function writeCanvasPin(
  threadKey: string,
  kind: ArtifactKind,
  artifactId: string | undefined,
): void {
  const pins = readPins();
  if (artifactId) pins.set(`${threadKey}:${kind}`, artifactId);
  else pins.delete(`${threadKey}:${kind}`);
  tabStorage.write(KEY, JSON.stringify(Object.fromEntries(pins)));
}

/** Creates the text that starts a message asking the bot to continue from an older version. */
export function createRollbackNote(artifact: CanvasArtifact, language: Language): string {
  const { version } = artifact;
  const line =
    language === 'ru'
      ? `Откатываемся к Canvas v${version} — дальше правим от этой версии.`
      : `Rolling Canvas back to v${version} — further edits start from this version.`;
  const prompt = canvasEditPrompt(artifact, language);
  // The variation selector after the arrow keeps phones from showing it as an emoji.
  return `\u21A9\uFE0E ${line}\n${prompt.slice(prompt.indexOf('\n') + 1)}`;
}

import type { Language } from '../../../i18n/translate';
import { type CanvasArtifact, canvasEditPrompt } from '../artifacts';

/** The beginning of a message that has the bot go on from an older version. */
export function rollbackNote(artifact: CanvasArtifact, language: Language): string {
  const { version } = artifact;
  const line =
    language === 'ru'
      ? `Откатываемся к Canvas v${version} — дальше правим от этой версии.`
      : `Rolling Canvas back to v${version} — further edits start from this version.`;
  const prompt = canvasEditPrompt(artifact, language);
  // The selector after the arrow keeps phones from drawing it as a picture.
  return `\u21A9\uFE0E ${line}\n${prompt.slice(prompt.indexOf('\n') + 1)}`;
}

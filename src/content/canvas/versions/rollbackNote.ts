import type { Language } from '../../../i18n/translate';
import { type CanvasArtifact, canvasEditPrompt } from '../artifacts';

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

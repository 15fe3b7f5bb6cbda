import { currentLanguage, translate } from '../i18n/translate';
import type { Written } from './written';

const workUntilDone =
  'Работай до полного завершения задачи: проверь результат, продолжай следующие необходимые шаги и сообщи, что именно сделано.';

/** The text of the message: what was typed, and what the canvas adds to it. */
export async function composeText({
  draft,
  files,
  context,
  element,
  worksUntilDone,
}: Written): Promise<string> {
  const parts = [draft.trim(), worksUntilDone && translate(workUntilDone)];
  const text = parts.filter(Boolean).join('\n\n');
  const isEmpty = !text && files.length === 0;
  if (isEmpty || !(context || element)) return text;
  // The canvas that offered them has loaded this module already.
  const canvas = await import('../content/sandbox/chatTexts');
  const language = currentLanguage();
  return canvas.pickedElementPrompt(
    canvas.canvasContextBlock(text, context, language),
    element,
    language,
  );
}

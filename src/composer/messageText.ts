import { currentLanguage, translate } from '../i18n/translate';
import type { ComposedMessage } from './composedMessage';

const workUntilDonePrompt =
  'Работай до полного завершения задачи: проверь результат, продолжай следующие необходимые шаги и сообщи, что именно сделано.';

/**
 * Builds the text to send from the draft, the "work until done" option and the context of the
 * canvas.
 */
export async function buildMessageText({
  draft,
  files,
  context,
  element,
  worksUntilDone,
}: ComposedMessage): Promise<string> {
  const parts = [draft.trim(), worksUntilDone && translate(workUntilDonePrompt)];
  const text = parts.filter(Boolean).join('\n\n');
  const isEmpty = !text && files.length === 0;
  if (isEmpty || !(context || element)) return text;
  // This import causes no request, because the canvas that provided the context has already
  // loaded the module.
  const canvas = await import('../content/sandbox/chatTexts');
  const language = currentLanguage();
  return canvas.pickedElementPrompt(
    canvas.canvasContextBlock(text, context, language),
    element,
    language,
  );
}

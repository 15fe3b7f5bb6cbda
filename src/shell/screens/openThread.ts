import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../engineState/types';

/** Opens a thread that the list of bots may not hold, such as one from the archive. */
export async function openThread(
  engine: EngineState,
  botId: string,
  threadId: string,
): Promise<void> {
  try {
    const isOpen = await engine.openSearchResult({ type: 'thread', botId, threadId });
    if (!isOpen) engine.setNotice(translate('Этот бот или диалог больше недоступен'));
  } catch (error) {
    engine.setNotice(engineErrorText(error));
  }
}

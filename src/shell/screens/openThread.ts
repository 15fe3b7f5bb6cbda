import { activateThread, getThreadMetadata } from '../../engine/endpoints/threads';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../engineState/types';
import { offers } from '../stores/offer';

/** Opens a chat that somebody has put away, and gives it its place in the list again. */
export async function bringBack(
  engine: EngineState,
  botId: string,
  threadId: string,
): Promise<void> {
  await activateThread(engine.api, botId, threadId);
  await engine.openSearchResult({ type: 'thread', botId, threadId });
}

/** Offers to bring a chat back that somebody has put away. False when it is not in the archive. */
export async function offerToBringBack(
  engine: EngineState,
  botId: string,
  threadId: string,
): Promise<boolean> {
  if (!engine.get().bots.some(({ id }) => id === botId)) return false;
  const thread = await getThreadMetadata(engine.api, botId, threadId);
  if (!thread?.archivedAt) return false;
  // There is room for one line, and the offer is news.
  engine.setNotice(null);
  offers.set({
    offer: {
      text: translate('Чат «{value0}» в архиве.', { value0: thread.title }),
      label: translate('Вернуть и открыть'),
      run: () =>
        bringBack(engine, botId, threadId).catch((error) =>
          engine.setNotice(engineErrorText(error)),
        ),
    },
  });
  return true;
}

/** Opens a thread that the list of bots may not hold, such as one from the archive. */
export async function openThread(
  engine: EngineState,
  botId: string,
  threadId: string,
): Promise<void> {
  try {
    if (await engine.openSearchResult({ type: 'thread', botId, threadId })) return;
    if (await offerToBringBack(engine, botId, threadId)) return;
    engine.setNotice(translate('Этот бот или диалог больше недоступен'));
  } catch (error) {
    engine.setNotice(engineErrorText(error));
  }
}

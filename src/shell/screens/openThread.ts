import { activateThread, getThreadMetadata } from '../../engine/endpoints/threads';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../engineState/types';
import { offerNotice } from '../stores/offerNotice';

/** Restores an archived thread and opens it. */
export async function restoreThread(
  engine: EngineState,
  botId: string,
  threadId: string,
): Promise<void> {
  await activateThread(engine.api, botId, threadId);
  await engine.openSearchResult({ type: 'thread', botId, threadId });
}

/** Offers to restore an archived thread. Resolves to false if the thread is not in the archive. */
export async function offerThreadRestore(
  engine: EngineState,
  botId: string,
  threadId: string,
): Promise<boolean> {
  if (!engine.get().bots.some(({ id }) => id === botId)) return false;
  const thread = await getThreadMetadata(engine.api, botId, threadId);
  if (!thread?.archivedAt) return false;
  // Only one notice is visible, and the offer is the newer one.
  engine.setNotice(null);
  offerNotice.set({
    offer: {
      text: translate('Чат «{value0}» в архиве.', { value0: thread.title }),
      label: translate('Вернуть и открыть'),
      run: () =>
        restoreThread(engine, botId, threadId).catch((error) =>
          engine.setNotice(engineErrorText(error)),
        ),
    },
  });
  return true;
}

/** Opens a thread that the bot list may not contain, for example an archived one. */
export async function openThread(
  engine: EngineState,
  botId: string,
  threadId: string,
): Promise<void> {
  try {
    if (await engine.openSearchResult({ type: 'thread', botId, threadId })) return;
    if (await offerThreadRestore(engine, botId, threadId)) return;
    engine.setNotice(translate('Этот бот или диалог больше недоступен'));
  } catch (error) {
    engine.setNotice(engineErrorText(error));
  }
}

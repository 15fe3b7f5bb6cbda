import { emitPageEvent } from '../../../engine/pageEvents';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';
import type { MessageLocation } from '../../../shell/screens/lazyFunctions';
import { jumpToMessage } from '../outline/jumpToMessage';

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const isOpen = (engine: EngineState, threadId: string) =>
  engine.get().selection?.threadId === threadId;

/** The feed may still show the thread that was open before. */
const isShown = (threadId: string) => {
  const feed = document.querySelector('.chat-feed[data-thread574]');
  return !feed || feed.getAttribute('data-thread574') === threadId;
};

const LOOKS = 23;
const LOOK_MS = 150;

/** Gives the thread the time it needs to come onto the screen. */
async function waitForThread(engine: EngineState, threadId: string): Promise<void> {
  await wait(200);
  for (let looks = 0; looks < LOOKS; looks += 1) {
    if (!isOpen(engine, threadId) || !engine.get().selectedLoading) return;
    await wait(LOOK_MS);
  }
}

/** Goes to a message, in whatever thread it stands. */
export async function showMessage(
  engine: EngineState,
  { botId, threadId, id, words, roomId }: MessageLocation,
  opened = waitForThread,
): Promise<void> {
  if (roomId) {
    emitPageEvent('tolva:r20a', { view: 'open', roomId, messageId: id });
    return;
  }
  if (botId && threadId && !(isOpen(engine, threadId) && isShown(threadId))) {
    if (!engine.get().allBots.some((bot) => bot.id === botId)) {
      engine.setNotice(translate('Бота этой закладки больше нет'));
      return;
    }
    if (!isOpen(engine, threadId)) engine.selectThread(botId, threadId);
    await opened(engine, threadId);
    // The user has gone on to something else.
    if (!isOpen(engine, threadId)) return;
  }
  await jumpToMessage(id, words);
}

/** Goes to a saved answer. One in another thread is shown after the longest time that a thread needs. */
export const openBookmark = (engine: EngineState, bookmark: MessageLocation): Promise<void> =>
  showMessage(engine, bookmark, () => wait(200 + LOOKS * LOOK_MS).then(() => {}));

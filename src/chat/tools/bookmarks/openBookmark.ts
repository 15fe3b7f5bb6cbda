import { emitPageEvent } from '../../../engine/pageEvents';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';
import type { MessageLocation } from '../../../shell/screens/lazyFunctions';
import { jumpToMessage } from '../outline/jumpToMessage';

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const isOpen = (engine: EngineState, threadId: string) =>
  engine.get().selection?.threadId === threadId;

/**
 * Returns whether the feed of the open thread is on the screen. It may still show the previous
 * thread, or a room or the automations may have replaced it.
 */
const isDisplayed = (engine: EngineState, threadId: string) => {
  const feed = document.querySelector('.chat-feed[data-thread574]');
  return isOpen(engine, threadId) && feed?.getAttribute('data-thread574') === threadId;
};

const MAX_CHECKS = 23;
const CHECK_INTERVAL_MS = 150;

/** Waits until the thread has loaded, or until it takes too long. */
async function waitForThread(engine: EngineState, threadId: string): Promise<void> {
  await wait(200);
  for (let checks = 0; checks < MAX_CHECKS; checks += 1) {
    if (!isOpen(engine, threadId) || !engine.get().selectedLoading) return;
    await wait(CHECK_INTERVAL_MS);
  }
}

/** Whether the message is loaded, but belongs to another version than the one on the screen. */
function isInOtherVersion(engine: EngineState, id: string): boolean {
  const { selectedMessages, selectedMessagesAllSeq65 } = engine.get();
  const isMeant = (message: { id: string }) => message.id === id;
  return selectedMessagesAllSeq65.some(isMeant) && !selectedMessages.some(isMeant);
}

/**
 * Opens the thread of a message and jumps to the message. If another version of the conversation
 * is shown, switches to the one with the message.
 */
export async function openMessage(
  engine: EngineState,
  { botId, threadId, id, words, roomId }: MessageLocation,
  waitUntilOpen = waitForThread,
): Promise<void> {
  if (roomId) {
    emitPageEvent('tolva:r20a', { view: 'open', roomId, messageId: id });
    return;
  }
  if (botId && threadId && !isDisplayed(engine, threadId)) {
    if (!engine.get().allBots.some((bot) => bot.id === botId)) {
      engine.setNotice(translate('Бота, который это написал, больше нет'));
      return;
    }
    engine.selectThread(botId, threadId);
    await waitUntilOpen(engine, threadId);
    // The user has opened another thread meanwhile.
    if (!isOpen(engine, threadId)) return;
  }
  let isFound = !isInOtherVersion(engine, id) && (await jumpToMessage(id, words));
  // The jump may have loaded older messages, so only now it is certain where the message is.
  if (!isFound && isInOtherVersion(engine, id)) {
    // A refused switch shows the reason itself.
    if (!(await engine.switchBranchSeq65(id))) return;
    isFound = await jumpToMessage(id, words);
  }
  if (!isFound && isDisplayed(engine, threadId)) {
    engine.setNotice(translate('Этого сообщения нет в показанной версии диалога.'));
  }
}

/**
 * Jumps to a bookmarked answer. Unlike `openMessage`, this does not check when the thread has
 * loaded, but always waits for the longest loading time.
 */
export const openBookmark = (engine: EngineState, bookmark: MessageLocation): Promise<void> =>
  openMessage(engine, bookmark, () => wait(200 + MAX_CHECKS * CHECK_INTERVAL_MS).then(() => {}));

import { onPageEvent, type Reminder } from '../../../engine/pageEvents';
import { toPlainText } from '../../../engine/plainText';
import { translate } from '../../../i18n/translate';
import { findBotByThread } from '../../../shell/engineState/threads/bots';
import { openThread } from '../../../shell/screens/openThread';
import type { WorkspaceParts } from '../../../shell/screens/useWorkspace';
import { offerNotice } from '../../../shell/stores/offerNotice';
import { closeNotificationOnceRead, notifyUnlessSeen } from './notifyFinished';

const maxNoticeLength = 90;

/** Returns the first words of a reminder, or the name of its file. */
function getFirstWords({ text, attachments = [] }: Reminder['message']): string {
  const words = toPlainText(text.trim().split(/\n\s*\n/, 1)[0] ?? '') || attachments[0]?.name || '';
  if (words.length <= maxNoticeLength) return words;
  return `${words.slice(0, maxNoticeLength).replace(/\s\S*$/, '')}…`;
}

/** Shows a notice that leads to the reminder. Returns a function that closes it. */
function showNotice(text: string, run: () => void): () => void {
  const offer = { text, label: translate('Открыть'), run };
  offerNotice.set({ offer });
  return () => {
    if (offerNotice.get().offer === offer) offerNotice.set({ offer: null });
  };
}

/**
 * Tells the user of each reminder whose chat is not open, until it has been read. Adds the threads
 * of their runs to `runs`. Returns a function that stops this.
 */
export function watchReminders(
  { engine, navigation, reports, workspaceStore }: Omit<WorkspaceParts, 'settingsStore'>,
  runs: Set<string>,
): () => void {
  const unread = new Set<{ threadId: string; close: () => void }>();

  function getShownThreadId(): string | undefined {
    const { pane, stageView } = navigation.get();
    const isChatShown = pane === 'chat' && stageView === 'chat' && !reports.get().openRoomId;
    return isChatShown && !document.hidden ? engine.get().selection?.threadId : undefined;
  }

  function closeShown(): void {
    const shownThreadId = getShownThreadId();
    for (const reminder of unread) {
      if (reminder.threadId !== shownThreadId) continue;
      unread.delete(reminder);
      reminder.close();
    }
  }

  function tell({ threadId, message }: Reminder): void {
    const { runThreadId = '' } = message;
    runs.add(runThreadId);
    // The list of bots may lack the chat, which can be old, but never the run.
    const bot = findBotByThread(engine.get().bots, runThreadId);
    if (!bot || threadId === getShownThreadId()) return;
    const open = () => void openThread(engine, bot.id, threadId);
    const closeNotice = showNotice(`${bot.name}: ${getFirstWords(message)}`, open);
    const notification = notifyUnlessSeen({ bot, threadId }, open, `tolva-reminder-${threadId}`);
    const close = () => {
      closeNotice();
      void notification.then((closeNotification) => closeNotification?.());
    };
    unread.add({ threadId, close });
    closeNotificationOnceRead(workspaceStore, threadId, close, runThreadId);
  }

  const stops = [
    onPageEvent('tolva:reminder', (detail) => tell(detail as Reminder)),
    ...[engine, navigation, reports].map((store) => store.subscribe(closeShown)),
  ];
  document.addEventListener('visibilitychange', closeShown);
  return () => {
    for (const stop of stops) stop();
    document.removeEventListener('visibilitychange', closeShown);
  };
}

/*
 * Shows the first waiting reminder as a toast, rendered through a portal into the element that
 * `useTopDialog` gives. Closing it removes it from the shared line, which brings up the next one.
 * Nothing is shown while the reminder's bot is not in the engine's list.
 */
import { createPortal } from 'react-dom';
import { toPlainText } from '../../../engine/plainText';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { useTopDialog } from '../../../shell/kit/useTopDialog';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { AppToast } from '../../../shell/theme/AppToast';
import { closeReminder, openReminder, waitingReminders } from './watchReminders';

const maxLength = 90;

/** Returns the first words of a reminder. */
function getFirstWords(text: string): string {
  // Keeps only the text before the first blank line.
  const words = toPlainText(text.trim().split(/\n\s*\n/, 1)[0] ?? '');
  // The cut at 90 characters also drops the last word, which may be incomplete: 'call the den'
  // becomes 'call the…'. A single longer word has no space to cut at and keeps its 90 characters.
  return words.length <= maxLength ? words : `${words.slice(0, maxLength).replace(/\s\S*$/, '')}…`;
}

/** Shows the reminders that the user has not read, one after the other, above all dialogs. */
export function ReminderNotice() {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const [reminder] = useStore(waitingReminders, ({ line }) => line);
  const bot = useStore(engine, ({ bots }) => bots.find(({ id }) => id === reminder?.botId));
  const topDialog = useTopDialog(reminder !== undefined);
  if (!reminder || !bot) return null;
  return createPortal(
    <AppToast
      key={reminder.id}
      notice={`${bot.name}: ${getFirstWords(reminder.text)}`}
      action={{ label: t('Открыть'), run: () => void openReminder(engine, reminder) }}
      onClose={() => closeReminder(workspaceStore, reminder)}
    />,
    topDialog,
  );
}

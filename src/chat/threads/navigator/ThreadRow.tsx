/*
 * Draws one conversation as a compact row with a title, a short status note and icons. ThreadRow
 * takes the note from describeThread, which reduces the thread's flags to a single text, while the
 * marker and icons read the flags directly.
 */
import { Bell, Pin } from 'lucide-react';
import { useId } from 'react';
import { displayThreadTitle } from '../../../bots/mainBot';
import type { Thread } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { Row } from '../../../shell/kit/Row';
import { activityLabel } from '../../activity/toolText';

interface ThreadRowProps {
  task: Thread;
  selected: boolean;
  onSelect: () => void;
}

/** The engine sends either a status code such as "working" or a readable text. */
const isStatusCode = (activity: string) => /^[a-z]+([._-][a-z]+)*$/.test(activity);

/**
 * Waiting outranks busy, and busy outranks automation. A thread that is both waiting and busy is
 * described as waiting, though its marker still shows work.
 */
function describeThread({ waiting, busy, activity, automation }: Thread): string {
  if (waiting) return translate('Ждёт вашего ответа');
  // An activity such as "tool.running" matches the code pattern and gives the general text, while
  // "Reading files" has a capital and a space and goes to activityLabel. A missing or empty
  // activity also gives the general text.
  if (busy)
    return activity && !isStatusCode(activity) ? activityLabel(activity) : translate('В работе');
  return automation ? translate('Автоматизация') : translate('Диалог');
}

export function ThreadRow({ task, selected, onSelect }: ThreadRowProps) {
  const { t } = useI18n();
  // Unique for each row, so aria-describedby points to this row's own note.
  const noteId = useId();
  const { busy, waiting, pinned } = task;
  // Also covers a title that displayThreadTitle turns into an empty string, so the button keeps an
  // accessible name.
  const title = displayThreadTitle(task.title) || t('Диалог');
  return (
    <Row
      className={waiting ? 'advanced-thread advanced-thread--waiting' : 'advanced-thread'}
      isCompact
      isSelected={selected}
      press={{ 'aria-label': title, 'aria-describedby': noteId, title, onClick: onSelect }}
      mark={<span className={`advanced-thread__marker${busy ? ' is-working' : ''}`} />}
      title={title}
      facts={<span id={noteId}>{describeThread(task)}</span>}
      end={
        <>
          {pinned && <Pin size={14} role="img" aria-label={t('Закреплено')} />}
          {waiting && <Bell size={14} role="img" aria-label={t('Ждёт ответа')} />}
        </>
      }
    />
  );
}

/*
 * Renders the running threads as rows with a turning icon, the bot's name and the current
 * activity. It keeps no state: a press hands the whole task to onOpen, and the parent decides what
 * opening means.
 */
import { ChevronRight, LoaderCircle } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { BusyThread } from '../../engineState/threads/listBusyThreads';
import { Row } from '../../kit/Row';
import { formatActivity } from '../../nav/classic/botListSubtitle';

interface RunningTasksProps {
  tasks: BusyThread[];
  onOpen: (task: BusyThread) => void;
}

/**
 * An empty array still renders the section with its heading, so the caller should leave the
 * component out when nothing runs.
 */
export function RunningTasks({ tasks, onOpen }: RunningTasksProps) {
  const { t } = useI18n();
  return (
    <section className="mobile-inbox-w1__group" data-mobile-active-tasks="">
      <h2>{t('Сейчас в работе')}</h2>
      <div className="rows rows--plain">
        {tasks.map((task) => (
          <Row
            key={task.threadId}
            className="mobile-inbox-w1__row"
            data-mobile-active-task={task.threadId}
            press={{ onClick: () => onOpen(task) }}
            mark={<LoaderCircle className="mobile-inbox-w1__turning" />}
            title={<strong>{task.title}</strong>}
            note={[task.botName, formatActivity(task.status)].filter(Boolean).join(' · ')}
            end={<ChevronRight size={16} />}
          />
        ))}
      </div>
    </section>
  );
}

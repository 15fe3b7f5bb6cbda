import { ChevronRight, LoaderCircle } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { BusyThread } from '../../engineState/listBusyThreads';
import { activityWords } from '../../nav/classic/botListSubtitle';

interface RunningTasksProps {
  tasks: BusyThread[];
  onOpen: (task: BusyThread) => void;
}

export function RunningTasks({ tasks, onOpen }: RunningTasksProps) {
  const { t } = useI18n();
  return (
    <section className="mobile-inbox-w1__group" data-mobile-active-tasks="">
      <h2>{t('Сейчас в работе')}</h2>
      {tasks.map((task) => (
        <button
          key={task.threadId}
          type="button"
          className="mobile-inbox-w1__row"
          data-mobile-active-task={task.threadId}
          onClick={() => onOpen(task)}
        >
          <LoaderCircle className="mobile-inbox-w1__turning" aria-hidden="true" />
          <span className="mobile-inbox-w1__words">
            <strong>{task.title}</strong>
            <small>{[task.botName, activityWords(task.status)].filter(Boolean).join(' · ')}</small>
          </span>
          <ChevronRight size={16} aria-hidden="true" />
        </button>
      ))}
    </section>
  );
}

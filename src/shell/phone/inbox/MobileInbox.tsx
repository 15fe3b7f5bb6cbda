import { useMemo } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { listBusyThreads } from '../../engineState/threads/listBusyThreads';
import { EmptyState } from '../../kit/EmptyState';
import { FormError } from '../../kit/FormError';
import { Panel } from '../../kit/Panel';
import { useListFocus } from '../../kit/useListFocus';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { DevicesLine } from './DevicesLine';
import { InboxRow } from './InboxRow';
import { RunningTasks } from './RunningTasks';
import { usePhoneInbox } from './usePhoneInbox';
import './MobileInbox.css';

/** The running tasks, and the items that wait for the user. On phones it replaces the chat. */
export function MobileInbox() {
  const { t } = useI18n();
  const { engine, workspaceStore, navigation } = useWorkspace();
  const onOpenChat = () => navigation.showPane('chat');
  const bots = useStore(engine, (state) => state.bots);
  const activity = useStore(engine, (state) => state.liveActivityByThread);
  const inbox = useStore(workspaceStore, (state) => state.inbox);
  const inboxError = useStore(workspaceStore, (state) => state.inboxError);
  const { running, error, open, mark } = usePhoneInbox(engine, workspaceStore, onOpenChat);

  const tasks = useMemo(() => listBusyThreads(bots, activity), [bots, activity]);
  const waiting = useMemo(
    () => inbox.filter((item) => !item.done).sort((one, other) => other.at - one.at),
    [inbox],
  );
  const list = useListFocus<HTMLUListElement>(running !== null);
  return (
    <section
      className="mobile-inbox-w1 page-scroll"
      data-mobile-inbox-w1=""
      aria-label={t('Входящие')}
    >
      <header>
        <h1>{t('Входящие')}</h1>
      </header>
      <DevicesLine />
      {tasks.length > 0 && (
        <RunningTasks
          tasks={tasks}
          onOpen={({ botId, threadId }) => {
            engine.selectThread(botId, threadId);
            onOpenChat();
          }}
        />
      )}
      <Panel
        className="mobile-inbox-w1__group"
        data-mobile-inbox-rows=""
        tools={(waiting.length > 0 || inboxError) && <h2>{t('Ждёт вашего ответа')}</h2>}
        error={inboxError}
        onRetry={workspaceStore.loadInbox}
        empty={
          waiting.length + tasks.length === 0 && (
            <EmptyState
              title={t('Сейчас вас ничего не ждёт')}
              description={t('Здесь появятся новые вопросы, подтверждения и ответы ботов.')}
            />
          )
        }
      >
        {waiting.length > 0 && (
          <ul ref={list} className="rows rows--plain">
            {waiting.map((item) => (
              <InboxRow
                key={item.id}
                item={item}
                isBusy={running === item.id || running === `${item.id}:done`}
                isLocked={running !== null}
                onOpen={open}
                onDone={() => mark(item, 'done')}
              />
            ))}
          </ul>
        )}
      </Panel>
      {error && <FormError>{error}</FormError>}
    </section>
  );
}

/*
 * Shows the phone inbox: the line of devices, the threads that are running and the items not yet
 * done. Data comes from two stores, the engine for bots, activity and devices and the workspace
 * store for the items. Actions go through usePhoneInbox, whose single running value locks all the
 * rows and marks one of them as busy. Opening a running task bypasses that hook: it selects the
 * thread and switches to the chat pane at once.
 */
import { ChevronRight, LoaderCircle, Monitor } from 'lucide-react';
import { useMemo } from 'react';
import { deviceKind, isRecentDevice } from '../../../account/devices/deviceKind';
import type { Device } from '../../../engine/records/workspaceTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { type BusyThread, listBusyThreads } from '../../engineState/threads/listBusyThreads';
import { EmptyState } from '../../kit/EmptyState';
import { FormError } from '../../kit/FormError';
import { Panel } from '../../kit/Panel';
import { Row } from '../../kit/Row';
import { useListFocus } from '../../kit/useListFocus';
import { useStore } from '../../kit/useStore';
import { formatActivity } from '../../nav/classic/botListSubtitle';
import { useWorkspace } from '../../screens/useWorkspace';
import { InboxRow } from './InboxRow';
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
  // This is the error of the list itself, which the panel shows with a way to load again. The
  // error from usePhoneInbox belongs to a single action and appears below the panel.
  const inboxError = useStore(workspaceStore, (state) => state.inboxError);
  // While an item is worked on, running holds its id, or the id followed by ":done" when it is
  // being finished; otherwise it is null. The rows compare with both forms, so a new kind of
  // action with another suffix would lock the list without marking its row as busy.
  const { running, error, open, mark } = usePhoneInbox(engine, workspaceStore, onOpenChat);

  const tasks = useMemo(() => listBusyThreads(bots, activity), [bots, activity]);
  // The filter makes a new array, so sorting in place leaves the array in the store as it was.
  // Items at times 1, 3 and 4, with the last one done, come out as 3, 1.
  const waiting = useMemo(
    () => inbox.filter((item) => !item.done).sort((one, other) => other.at - one.at),
    [inbox],
  );
  // The buttons are disabled while an action runs, and a finished row leaves the list, so the
  // focus would be lost. The hook gets the running state and the ref of the list to put it back.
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
            // The thread is selected before the pane changes, so the chat does not appear with the
            // previous selection.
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

interface RunningTasksProps {
  tasks: BusyThread[];
  onOpen: (task: BusyThread) => void;
}

/**
 * The heading is rendered even for an empty array, which is why the caller checks the length
 * first. The thread id serves as the key, so a thread may appear only once in tasks.
 */
function RunningTasks({ tasks, onOpen }: RunningTasksProps) {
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

interface DeviceCounts {
  /**
   * Unlike computersOnline, this does not leave out the current device.
   */
  online: number;
  total: number;
  /** The number of computers that are online, without this device. */
  computersOnline: number;
}

/**
 * The time is a parameter so that one moment applies to the whole list and a test can fix it. An
 * empty list gives zero for each count.
 */
export function countOnlineDevices(devices: Device[], now = Date.now()): DeviceCounts {
  const online = devices.filter((device) => isRecentDevice(device, now));
  return {
    online: online.length,
    total: devices.length,
    computersOnline: online.filter((one) => !one.current && deviceKind(one) === 'computer').length,
  };
}

/**
 * A total of zero gets its own text instead of "0 of 0".
 */
function DevicesLine() {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const devices = useStore(engine, (state) => state.devices);
  const { online, total } = countOnlineDevices(devices);
  return (
    <button
      type="button"
      className="mobile-inbox-w1__devices"
      data-mobile-devices-line=""
      onClick={() => callbacks.onOpenSettings('devices')}
    >
      <Monitor aria-hidden="true" />
      <span>
        {total === 0
          ? t('Устройства не подключены')
          : t('Устройств в сети: {value0} из {value1}', { value0: online, value1: total })}
      </span>
      <strong>{t('QR / Устройства')}</strong>
    </button>
  );
}

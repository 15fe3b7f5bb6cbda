/*
 * Renders the queued follow-ups with buttons to steer, edit and remove each one. Every button goes
 * through run, which lets one action work at a time for the whole list. A ref blocks further
 * presses at once, and busyId disables the buttons from the next render until the promise settles.
 * The items come from the props, so a row disappears only when the parent passes a new list.
 */
import { Pencil, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { steerOrStop } from '../../shell/engineState/sending/followUpQueue';
import type { EngineState, QueuedFollowUp } from '../../shell/engineState/types';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useListFocus } from '../../shell/kit/useListFocus';
import { focusComposer } from '../composerState';
import './FollowUpQueueList.css';

export interface FollowUpQueueListProps {
  items: QueuedFollowUp[];
  /**
   * Matters only for items that wait in the engine. False turns their button into 'stop', while
   * null is treated like true.
   */
  engineSteers: boolean | null;
  onSteer: EngineState['steer579'];
  onEdit: (item: QueuedFollowUp) => Promise<void>;
  onRemove: EngineState['unqueue579'];
  showSteer?: boolean;
}

/** The messages that are sent when the bot has finished its turn. */
export function FollowUpQueueList({
  items,
  engineSteers,
  onSteer,
  onEdit,
  onRemove,
  showSteer = false,
}: FollowUpQueueListProps) {
  const { t } = useI18n();
  // Holds the row whose action is running. Any value other than null disables the buttons of all
  // rows, but only this row shows the spinner.
  const [busyId, setBusyId] = useState<string | null>(null);
  /** Ignores a second press that comes before the buttons are rendered as disabled. */
  const isRunning = useRef(false);
  const list = useListFocus<HTMLUListElement>(busyId !== null);
  // Stands after the hooks, since React needs the same hooks in every render, also when the queue
  // becomes empty.
  if (items.length === 0) return null;

  const run = (action: (item: QueuedFollowUp) => Promise<unknown>, item: QueuedFollowUp) => {
    if (isRunning.current) return;
    // The ref changes immediately, while the state below takes effect only with the next render.
    // With the state alone, a quick double press would start the action twice.
    isRunning.current = true;
    setBusyId(item.queueId);
    const finish = () => {
      isRunning.current = false;
      setBusyId(null);
    };
    // Passing finish for both outcomes frees the buttons after a rejection too; otherwise one
    // failed action would leave the list disabled.
    action(item).then(finish, finish);
  };

  const remove = async (item: QueuedFollowUp) => {
    // The answer decides about the focus: if the item was not removed, its row is still there and
    // the focus should not move. The length checked below is the one from the render in which the
    // button was pressed, so 1 means that this was the last row.
    const isRemoved = await onRemove(item);
    // Removing the last row removes the list and its focus. On phones a focused field would open
    // the on-screen keyboard.
    if (isRemoved && items.length === 1 && !mediaMatches('(pointer: coarse)')) focusComposer();
  };

  return (
    <ul ref={list} className="queue579" data-queue579 aria-label={t('Очередь сообщений')}>
      {items.map((item, at) => {
        // A local item has not reached the engine, so it gets 'stop' whatever the engine supports.
        const mode = item.where === 'local' ? 'stop' : steerOrStop(engineSteers);
        return (
          <li
            key={item.queueId}
            className="queue579-row"
            data-queue579-row
            data-queue579-where={item.where}
            title={t('Уйдёт, когда бот закончит ход')}
          >
            <span className="queue579-text">
              ↳ {item.text || item.attachments?.map(({ name }) => name).join(', ')}
            </span>
            {showSteer && (
              <button
                type="button"
                className="queue579-steer"
                data-queue579-steer={mode}
                data-queue579-first={at === 0 || undefined}
                disabled={busyId !== null}
                onClick={() => run(onSteer, item)}
              >
                {busyId === item.queueId && <Spinner />}
                {t(mode === 'steer' ? '↳ Направить' : '↳ Прервать и отправить')}
              </button>
            )}
            <IconButton
              label={t('Изменить сообщение')}
              data-queue579-edit
              disabled={busyId !== null}
              onClick={() => run(onEdit, item)}
            >
              <Pencil aria-hidden="true" />
            </IconButton>
            <IconButton
              label={t('Убрать из очереди')}
              data-queue579-remove
              disabled={busyId !== null}
              onClick={() => run(remove, item)}
            >
              <X aria-hidden="true" />
            </IconButton>
            {item.refusal && <p role="alert">{item.refusal}</p>}
          </li>
        );
      })}
    </ul>
  );
}

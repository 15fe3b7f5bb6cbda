/*
 * Draws one bot of the classic list, with its avatar, name, subtitle, counters and pin. The bot
 * given by the list is first joined with the latest messages from the store, and everything in the
 * row is drawn from that result. Selection and pins are decided by the parent; the row only
 * reports presses.
 */
import { memo } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../engineState/threads/bots';
import { Row } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { withLatestMessages } from '../sidebar/botFacts';
import { PinButton } from '../sidebar/PinButton';
import { StatusAvatar } from '../sidebar/StatusAvatar';
import { botListSubtitle } from './botListSubtitle';

/** Counts the threads of a bot that are running, and those that wait for the user. */
export function countActiveThreads({ threadCounts, tasks }: Pick<Bot, 'threadCounts' | 'tasks'>) {
  const open = tasks.filter((task) => !task.archivedAt);
  // The bot's own count of runs wins over its tasks: with runs at 5 and one busy task, the result
  // is 5. Waiting threads are always counted from the tasks that are not archived.
  return {
    runs: threadCounts ? threadCounts.runs : open.filter((task) => task.busy).length,
    waiting: open.filter((task) => task.waiting).length,
  };
}

function WorkCounters({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { runs, waiting } = countActiveThreads(bot);
  if (runs === 0 && waiting === 0) return null;
  return (
    <span className="bot-activity-counters">
      {runs > 0 && <span>{t('Задач в работе: {value0}', { value0: runs })}</span>}
      {waiting > 0 && (
        <span className="is-waiting">{t('Ждут вас: {value0}', { value0: waiting })}</span>
      )}
    </span>
  );
}

interface ClassicBotRowProps {
  bot: Bot;
  isSelected: boolean;
  hasCounters: boolean;
  isPinned: boolean;
  /**
   * Blocks only a new pin; a bot that is already pinned can still be unpinned.
   */
  canPin: boolean;
  /**
   * Has to stay the same function between renders of the parent, or memo no longer spares the row.
   */
  onTogglePin: (botId: string) => void;
}

/** Renders again only when its own bot has changed. */
export const ClassicBotRow = memo(function ClassicBotRow({
  bot: known,
  isSelected,
  hasCounters,
  isPinned,
  canPin,
  onTogglePin,
}: ClassicBotRowProps) {
  const { engine } = useWorkspace();
  // Memo does not hold back updates from the store, so the selector has to return the same bot as
  // long as its own messages are unchanged.
  const bot = useStore(engine, (state) => withLatestMessages(known, state.threadsSeq70));
  return (
    <Row
      className="bot-list__row"
      isSelected={isSelected}
      press={{
        className: 'bot-list__select',
        onClick: () => engine.selectThread(bot.id, getMainThreadId(bot)),
      }}
      mark={<StatusAvatar bot={bot} size={36} />}
      title={
        <>
          <strong>{bot.name}</strong> <Screen name="BotMark" as="background" props={{ bot }} />
        </>
      }
      note={botListSubtitle(bot)}
      facts={hasCounters && <WorkCounters bot={bot} />}
      hidesActions
      actions={
        <PinButton
          className={isPinned ? 'bot-pin is-pinned' : 'bot-pin'}
          bot={bot}
          isPinned={isPinned}
          disabled={!isPinned && !canPin}
          onToggle={onTogglePin}
        />
      }
    />
  );
});

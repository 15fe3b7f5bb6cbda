/*
 * Shows the selected bot's threads in a bottom sheet on phones. The outer component picks the bot
 * from the engine's state; the inner one merges the bot's recent threads with the older pages and
 * builds the rows, the folders and the "new chat" row from the merged list. Choosing a thread
 * selects or opens it and closes the sheet, while creating one closes the sheet through the
 * callback given to useNewThread.
 */
import { ChevronRight, Plus } from 'lucide-react';
import { displayThreadTitle } from '../../../bots/mainBot';
import type { Bot } from '../../../engine/records/types';
import { formatClock } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { mergeThreads } from '../../../shell/engineState/threads/createThreadPages';
import { useNewThread } from '../../../shell/engineState/threads/useNewThread';
import { FormError } from '../../../shell/kit/FormError';
import { Row, RowTime } from '../../../shell/kit/Row';
import { useStore } from '../../../shell/kit/useStore';
import { openThread } from '../../../shell/screens/openThread';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ThreadFolders } from '../folders/ThreadFolders';
import { LoadMoreThreads } from '../navigator/LoadMoreThreads';
import { useOlderThreads } from '../navigator/useOlderThreads';
import { listMovableThreads, listPhoneThreads } from './listPhoneThreads';
import { PhoneSheet } from './PhoneSheet';
import './MobileThreadsSheet.css';

interface MobileThreadsSheetProps {
  onClose: () => void;
}

/** The threads of the selected bot, for phones. */
export function MobileThreadsSheet({ onClose }: MobileThreadsSheetProps) {
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  // The key mounts a new sheet when another bot is selected. Without it, the pages that
  // useOlderThreads keeps in its state would be carried over from the previous bot. With no
  // selected bot nothing is rendered.
  return bot && <BotThreadsSheet key={bot.id} record={bot} onClose={onClose} />;
}

function BotThreadsSheet({ record, onClose }: MobileThreadsSheetProps & { record: Bot }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const older = useOlderThreads(record);
  // The copy leaves the record in the engine's state unchanged. Everything below that lists
  // threads reads this copy, so older threads appear in the rows and folders as soon as they are
  // loaded.
  const bot = { ...record, tasks: mergeThreads(record.tasks, older.threads) };
  const selectedId = useStore(engine, (state) => state.selection?.threadId);
  const { create, isBusy: isCreating, error } = useNewThread(engine, onClose);
  const open = (threadId: string) => {
    // This looks in the record and not in the merged copy, because a thread from the older pages
    // is absent from the record and has to go through openThread. The main thread is selected
    // directly even if the record's list does not contain it.
    const isKnown = record.tasks.some((thread) => thread.threadId === threadId);
    if (isKnown || threadId === getMainThreadId(bot)) engine.selectThread(bot.id, threadId);
    else void openThread(engine, bot.id, threadId);
    // Runs at once in both cases; the sheet does not wait for openThread to finish.
    onClose();
  };
  // The main thread, archived threads and automations cannot be put into folders. If nothing else
  // remains, the folder block is not rendered.
  const movable = listMovableThreads(bot);
  return (
    <PhoneSheet title={t('mv4.tasks')} dataAttribute="data-mv4-tasks-sheet" onClose={onClose}>
      <div className="mv4-tasks">
        {listPhoneThreads(bot).map(({ threadId, title, at, isBusy }) => (
          <Row
            key={threadId}
            className="mv4-tasks__row"
            data-mv4-task={threadId}
            isSelected={threadId === selectedId}
            press={{ onClick: () => open(threadId) }}
            title={title}
            aside={
              <>
                {isBusy && (
                  <span className="mv4-tasks__live" role="img" aria-label={t('Думает…')} />
                )}
                <RowTime at={at} format={formatClock} />
              </>
            }
            end={<ChevronRight size={16} />}
          />
        ))}
        <LoadMoreThreads older={older} />
        {movable.length > 0 && (
          <ThreadFolders
            bot={bot}
            tasks={movable}
            showUnfiled={false}
            renderThread={({ threadId, title }) => (
              <Row
                key={threadId}
                data-mv4-task={threadId}
                isSelected={threadId === selectedId}
                press={{ onClick: () => open(threadId) }}
                title={displayThreadTitle(title)}
              />
            )}
          />
        )}
        <Row
          className="mv4-tasks__row mv4-tasks__row--new"
          data-mv4-task-new=""
          isBusy={isCreating}
          press={{ onClick: () => create(bot.id, t('Новый чат')) }}
          mark={<Plus />}
          title={t('Новый чат')}
        />
      </div>
      {error && <FormError>{error}</FormError>}
    </PhoneSheet>
  );
}

/*
 * Draws the inside of the drawer: the list of bots, then the threads and folders of one of them.
 * Without a selected bot, the first in the list takes that role. A click changes nothing here. It
 * reports a bot id and a thread id through onOpen, and the highlighted rows follow the selection
 * in the engine store.
 */
import { MessageSquare } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Bot } from '../../../engine/records/types';
import { shortDateLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../engineState/threads/bots';
import { Row, RowTime } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { botPreviewText, getFolderThreads, withLatestMessages } from '../sidebar/botFacts';
import { lastMessageAt, listDrawerThreads } from './drawerThreads';

/**
 * Serves two kinds of rows. A bot row passes botId and a preview, and a thread row passes
 * threadId.
 */
interface DrawerRowProps {
  mark: ReactNode;
  title: string;
  preview?: string;
  time: number;
  isCurrent: boolean;
  botId?: string;
  threadId?: string;
  onClick: () => void;
}

/**
 * The presence of botId also makes the title bold. React leaves out an attribute whose value is
 * undefined, so each row carries just the data attribute of its own kind.
 */
function DrawerRow({
  mark,
  title,
  preview,
  time,
  isCurrent,
  botId,
  threadId,
  onClick,
}: DrawerRowProps) {
  return (
    <Row
      className="drawer-row-r12"
      data-drawer-bot566={botId}
      data-drawer-thread566={threadId}
      isSelected={isCurrent}
      press={{ onClick }}
      mark={mark}
      title={botId ? <strong>{title}</strong> : title}
      aside={<RowTime at={time} format={shortDateLabel} />}
      note={preview}
    />
  );
}

interface ListProps {
  onOpen: (botId: string, threadId: string) => void;
}

interface DrawerBotProps extends ListProps {
  bot: Bot;
  isCurrent: boolean;
}

/**
 * The bot from the props is renamed to known, because everything below should use the one that the
 * selector returns.
 */
function DrawerBot({ bot: known, isCurrent, onOpen }: DrawerBotProps) {
  const { engine } = useWorkspace();
  // The merge happens inside the selector, so the preview and time are worked out again from
  // threadsSeq70 when the store changes, even if the parent passes the same bot.
  const bot = useStore(engine, (state) => withLatestMessages(known, state.threadsSeq70));
  // Spreading splits the name by code points, so an emoji at the start is not cut in half as it
  // would be by charAt(0). The name " юля" shows "Ю", and a blank name shows "T".
  const initial = [...bot.name.trim()][0] ?? 'T';
  return (
    <DrawerRow
      mark={
        <span className="drawer-row-r12__initial" aria-hidden="true">
          {initial.toUpperCase()}
        </span>
      }
      title={bot.name}
      preview={botPreviewText(bot)}
      time={lastMessageAt(bot)}
      isCurrent={isCurrent}
      botId={bot.id}
      onClick={() => onOpen(bot.id, getMainThreadId(bot))}
    />
  );
}

function DrawerThreads({ bot: known, onOpen }: ListProps & { bot: Bot }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => withLatestMessages(known, state.threadsSeq70));
  // Without a selection this is undefined, which equals no thread id, so no thread is highlighted.
  const selectedId = useStore(engine, (state) => state.selection?.threadId);
  return (
    <nav className="drawer566__section" aria-label={t('Диалоги')}>
      <span className="drawer566__caption">{t('Диалоги · {value0}', { value0: bot.name })}</span>
      {listDrawerThreads(bot).map(({ threadId, title, time }) => (
        <DrawerRow
          key={threadId}
          mark={<MessageSquare aria-hidden="true" />}
          title={title}
          time={time}
          isCurrent={threadId === selectedId}
          threadId={threadId}
          onClick={() => onOpen(bot.id, threadId)}
        />
      ))}
    </nav>
  );
}

/**
 * Passes the folder threads to the ThreadFolders screen but keeps the drawing of a thread here.
 */
function DrawerFolders({ bot, onOpen }: ListProps & { bot: Bot }) {
  const { engine } = useWorkspace();
  const selectedId = useStore(engine, (state) => state.selection?.threadId);
  return (
    <div className="drawer-folders-r12" data-drawer-folders-r12="">
      <Screen
        name="ThreadFolders"
        as="background"
        props={{
          bot,
          tasks: getFolderThreads(bot),
          // Uses the same onOpen and the same selected id as the thread list above, so a thread in
          // a folder opens and is highlighted in the same way.
          renderThread: ({ threadId, title }) => (
            <Row
              key={threadId}
              className="drawer-folders-r12__thread"
              data-drawer-folder-thread-r12={threadId}
              isCompact
              isSelected={threadId === selectedId}
              press={{ onClick: () => onOpen(bot.id, threadId) }}
              title={title}
            />
          ),
        }}
      />
    </div>
  );
}

/** All bots, and the threads of the selected one. */
export function DrawerLists({ onOpen }: ListProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const selectedBot = useStore(engine, (state) => state.selectedBot);
  // Stays undefined just when there is no selected bot and the list is empty; threads and folders
  // are then left out. The same value marks the row in the bot list, so the highlighted bot is the
  // one whose threads are shown.
  const current = selectedBot ?? bots[0];
  return (
    <>
      <nav className="drawer566__section" aria-label={t('Боты')}>
        <span className="drawer566__caption">{t('Боты')}</span>
        {bots.map((bot) => (
          <DrawerBot key={bot.id} bot={bot} isCurrent={bot.id === current?.id} onOpen={onOpen} />
        ))}
      </nav>
      {current && (
        <>
          <DrawerThreads bot={current} onOpen={onOpen} />
          <DrawerFolders bot={current} onOpen={onOpen} />
        </>
      )}
    </>
  );
}

import { MessageCircle, Pin, PinOff, Plus, Settings } from 'lucide-react';
import { displayThreadTitle } from '../../../bots/mainBot';
import type { Bot } from '../../../engine/records/types';
import { botTimeLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { mainThreadOf } from '../../engineState/bots';
import { Spinner } from '../../kit/Spinner';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { lastTextMessage, sideThreads } from '../sidebar/botFacts';
import { BotHead, BottomSheet } from './BottomSheet';
import '../../kit/SettingsGroup.css';
import '../../kit/SettingsRow.css';
import './BotActionsSheet.css';

interface BotActionsSheetProps {
  bot: Bot;
  pinned: boolean;
  /** A thread is being created. */
  busy: boolean;
  error: string | null;
  onClose: () => void;
  onOpen: () => void;
  onThread: (threadId: string) => void;
  onNewThread: () => void;
  onPin: () => void;
  onSettings?: () => void;
}

interface ThreadRowProps {
  threadId: string;
  title: string;
  time: number;
  isOpen: boolean;
  onClick: () => void;
}

function ThreadRow({ threadId, title, time, isOpen, onClick }: ThreadRowProps) {
  return (
    <button
      type="button"
      className={isOpen ? 'r18-row is-active' : 'r18-row'}
      data-r18-thread={threadId}
      aria-current={isOpen ? 'page' : undefined}
      onClick={onClick}
    >
      <span className="r18-row__label">{title}</span>
      {time > 0 && (
        <time className="r18-row__value" dateTime={new Date(time).toISOString()}>
          {botTimeLabel(time)}
        </time>
      )}
    </button>
  );
}

/** What can be done with a bot, and its threads. */
export function BotActionsSheet({
  bot,
  pinned,
  busy,
  error,
  onClose,
  onOpen,
  onThread,
  onNewThread,
  onPin,
  onSettings,
}: BotActionsSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const openThreadId = useStore(engine, (state) => state.selection?.threadId);
  const PinIcon = pinned ? PinOff : Pin;
  const threads = [
    { threadId: mainThreadOf(bot), title: t('Основной чат'), time: lastTextMessage(bot)?.at ?? 0 },
    ...sideThreads(bot).map(({ threadId, title, updatedAt, createdAt }) => ({
      threadId,
      title: displayThreadTitle(title),
      time: updatedAt ?? createdAt,
    })),
  ];
  return (
    <BottomSheet
      className="r18-actions"
      marks={{ 'data-r18-actions': bot.id }}
      label={bot.name}
      onClose={onClose}
    >
      <BotHead bot={bot} />
      <div className="r18-group__card">
        <button type="button" className="r18-row" data-r18-action="open" onClick={onOpen}>
          <MessageCircle aria-hidden="true" />
          {t('Открыть чат')}
        </button>
        <button type="button" className="r18-row" data-r18-action="pin" onClick={onPin}>
          <PinIcon aria-hidden="true" />
          {pinned ? t('Открепить') : t('Закрепить')}
        </button>
        {onSettings && (
          <button type="button" className="r18-row" data-r18-action="settings" onClick={onSettings}>
            <Settings aria-hidden="true" />
            {t('Настройки бота')}
          </button>
        )}
      </div>
      <h3 className="r18-group__title">{t('Диалоги')}</h3>
      <div className="r18-group__card">
        {threads.map((thread) => (
          <ThreadRow
            key={thread.threadId}
            {...thread}
            isOpen={thread.threadId === openThreadId}
            onClick={() => onThread(thread.threadId)}
          />
        ))}
        <button
          type="button"
          className="r18-row r18-row--accent"
          data-r18-action="new-thread"
          disabled={busy}
          onClick={onNewThread}
        >
          {busy ? <Spinner /> : <Plus aria-hidden="true" />}
          {t('Новый диалог')}
        </button>
      </div>
      {error && (
        <p className="form-error" role="alert">
          {error}
        </p>
      )}
    </BottomSheet>
  );
}

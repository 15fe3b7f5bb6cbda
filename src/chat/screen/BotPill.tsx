/*
 * Shows which bot and thread are open and leads to their settings. `getThreadLabel` works out the
 * line below the name, and `BotPill` combines it with the badge and the limit of a shared bot. In
 * the modern interface, a selected bot with an `onOpenBot` callback gets an extra button in front,
 * which opens the bot's settings, while the usual button opens the model dialog. Without a bot,
 * the usual button stays visible but disabled.
 */
import { ChevronDown } from 'lucide-react';
import { ChatMascot } from '../../bots/avatar/ChatMascot';
import { displayThreadTitle } from '../../bots/mainBot';
import { ChiefOfStaffBadge } from '../../bots/manage/chief/ChiefOfStaffBadge';
import type { Bot, Thread } from '../../engine/records/types';
import { isSharedBot } from '../../engine/sharedBots';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { useR18Ui } from '../../shell/device/useR18Ui';
import { BrandMark } from '../../shell/kit/BrandMark';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { useIsMainBot } from '../feed/useIsMainBot';
import { openModelDialog } from './openModelDialog';

/** Returns the name of the open thread for the line below the bot's name. */
export function getThreadLabel(
  bot: Pick<Bot, 'mainThreadId' | 'threadId' | 'shared'> | null,
  thread: Pick<Thread, 'threadId' | 'title'> | null,
): string | null {
  // No open thread counts as the main one. Otherwise `mainThreadId` decides, or the bot's
  // `threadId` if that is not set. If the main thread is 'a-main', 'a-2' is not main and can show
  // its own title.
  const isMain = !thread || thread.threadId === (bot?.mainThreadId ?? bot?.threadId);
  const title = thread?.title.trim();
  // A title of spaces is empty after trimming, so its thread is labelled like the main one. Null
  // for a shared bot makes the pill leave the line out.
  if (isMain || !title) return bot?.shared ? null : translate('Основной чат');
  return displayThreadTitle(title);
}

/** The name of the bot and of its thread. Opens the settings of the bot or of its model. */
export function BotPill() {
  const { t } = useI18n();
  const chat = useChat();
  const { engine, readiness } = chat;
  const { callbacks } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const thread = useStore(engine, (state) => state.selectedTask);
  const modelLabel = useStore(readiness, (state) => state.headerLabel);
  const isMainBot = useIsMainBot();
  const isModernUi = useR18Ui();
  // `||` also replaces an empty name, which `??` would keep.
  const name = bot?.name || 'Tolva';
  const threadLabel = getThreadLabel(bot, thread);
  const { onOpenBot } = callbacks;
  // Without a bot or a share this is undefined or null, which React renders as nothing, so both
  // buttons can include it without a further check.
  const badge = bot?.shared && (
    <Screen name="SharedBotBadge" as="background" props={{ bot, compact: true }} />
  );
  const limit = bot && isSharedBot(bot) && (
    <Screen name="SharedLimitMeter" as="background" props={{ bot, place: 'header' }} />
  );

  return (
    <div className="chat-heading__who">
      {isModernUi && bot && onOpenBot && (
        <button
          type="button"
          className="r18-head-pill"
          aria-label={t('Настройки бота {value0}', { value0: name })}
          title={modelLabel}
          onClick={onOpenBot}
        >
          <ChatMascot bot={bot} size={24} />
          <span className="r18-head-pill__name">{name}</span>
          {badge}
          {limit}
          <ChevronDown aria-hidden="true" />
        </button>
      )}
      <button
        type="button"
        className="chat-bot-pill"
        aria-label={t('Модель и настройки: {value0}', { value0: name })}
        title={modelLabel}
        disabled={!bot}
        onClick={() => openModelDialog(chat)}
      >
        {!bot && <BrandMark small />}
        <span className="chat-bot-pill__name">
          <h1>{name}</h1>
          {isMainBot && <ChiefOfStaffBadge />}
          {badge}
        </span>
        {bot && threadLabel && <span className="chat-bot-pill__thread">{threadLabel}</span>}
        {limit}
      </button>
    </div>
  );
}

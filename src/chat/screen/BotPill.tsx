import { ChevronDown } from 'lucide-react';
import { ChatMascot } from '../../bots/avatar/ChatMascot';
import { ChiefOfStaffBadge } from '../../bots/manage/chief/ChiefOfStaffBadge';
import { isSharedBot } from '../../engine/sharedBots';
import { useI18n } from '../../i18n/I18nProvider';
import { useR18Ui } from '../../shell/device/useR18Ui';
import { BrandMark } from '../../shell/kit/BrandMark';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { useIsMainBot } from '../feed/useIsMainBot';
import { getThreadLabel } from './getThreadLabel';
import { openModelDialog } from './openModelDialog';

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
  const name = bot?.name || 'Tolva';
  const threadLabel = getThreadLabel(bot, thread);
  const { onOpenBot } = callbacks;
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

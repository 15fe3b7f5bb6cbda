import { ChevronDown } from 'lucide-react';
import { ChiefOfStaffBadge } from '../../bots/manage/chief/ChiefOfStaffBadge';
import { useI18n } from '../../i18n/I18nProvider';
import { useR18Ui } from '../../shell/device/useR18Ui';
import { BrandMark } from '../../shell/kit/BrandMark';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { useIsMainBot } from '../feed/useIsMainBot';
import { openModelDialog } from './modelDialog';
import { threadLine } from './threadLine';

/** Who is talked to, and in which thread. */
export function BotPill() {
  const { t } = useI18n();
  const chat = useChat();
  const { engine, readiness } = chat;
  const { ways } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const thread = useStore(engine, (state) => state.selectedTask);
  const modelLabel = useStore(readiness, (state) => state.headerLabel);
  const isMainBot = useIsMainBot();
  const isR18 = useR18Ui();
  const name = bot?.name || 'Tolva';
  const line = threadLine(bot, thread);
  const { onOpenBot } = ways;
  // Its name and the arrow beside it look like one control.
  const open = isR18 ? onOpenBot : () => openModelDialog(chat);

  return (
    <>
      <button
        type="button"
        className="chat-bot-pill"
        aria-label={t('Модель и настройки: {value0}', { value0: name })}
        title={modelLabel}
        disabled={!bot}
        onClick={open}
      >
        {!bot && <BrandMark small />}
        <span className="chat-bot-pill__name">
          <h1>{name}</h1>

          {isMainBot && <ChiefOfStaffBadge />}
          {bot?.shared && (
            <Screen name="SharedBotBadge" as="background" props={{ bot, compact: true }} />
          )}
        </span>
        {bot && line && <span className="chat-bot-pill__thread">{line}</span>}
      </button>
      {isR18 && bot && onOpenBot && (
        <button
          type="button"
          className="r18-head-pill"
          aria-label={t('Настройки бота {value0}', { value0: name })}
          title={modelLabel}
          onClick={onOpenBot}
        >
          <Screen name="SharedLimitMeter" as="background" props={{ bot, place: 'header' }} />

          <ChevronDown aria-hidden="true" />
        </button>
      )}
    </>
  );
}

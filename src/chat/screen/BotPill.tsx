import { ChevronDown } from 'lucide-react';
import { Suspense } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useR18Ui } from '../../shell/device/useR18Ui';
import { BrandMark } from '../../shell/kit/BrandMark';
import { useStore } from '../../shell/kit/useStore';
import { slots } from '../slots';
import { useChat } from './ChatParts';
import { openModelDialog } from './modelDialog';
import { threadLine } from './threadLine';

/** Who is talked to, and in which thread. */
export function BotPill() {
  const { t } = useI18n();
  const chat = useChat();
  const { engine, readiness, exits } = chat;
  const bot = useStore(engine, (state) => state.selectedBot);
  const thread = useStore(engine, (state) => state.selectedTask);
  const modelLabel = useStore(readiness, (state) => state.headerLabel);
  const isR18 = useR18Ui();
  const name = bot?.name || 'Tolva';
  const line = threadLine(bot, thread);
  const { onOpenProfile } = exits.get();

  return (
    <>
      <button
        type="button"
        className="chat-bot-pill"
        aria-label={t('Модель и настройки: {value0}', { value0: name })}
        title={modelLabel}
        onClick={() => openModelDialog(chat)}
      >
        {!bot && <BrandMark small />}
        <span className="chat-bot-pill__name">
          <h1>{name}</h1>
          <Suspense fallback={null}>
            {(bot?.chiefOfStaff || bot?.isDefault) && slots.ChiefOfStaffBadge && (
              <slots.ChiefOfStaffBadge />
            )}
            {bot?.shared && slots.SharedBotBadge && <slots.SharedBotBadge bot={bot} compact />}
          </Suspense>
        </span>
        {bot && line && <span className="chat-bot-pill__thread">{line}</span>}
      </button>
      {isR18 && bot && onOpenProfile && (
        <button
          type="button"
          className="r18-head-pill"
          aria-label={t('Настройки бота {value0}', { value0: name })}
          title={modelLabel}
          onClick={onOpenProfile}
        >
          <Suspense fallback={null}>
            {slots.SharedLimitMeter && <slots.SharedLimitMeter bot={bot} place="header" />}
          </Suspense>
          <ChevronDown aria-hidden="true" />
        </button>
      )}
    </>
  );
}

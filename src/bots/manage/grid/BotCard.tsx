/*
 * Renders one bot as a card: its mascot, name and state, the model settings of its main chat, a
 * button for its look, and its threads. The card keeps no state of its own. It reports clicks
 * through onChangeLook and onOpen and leaves it to the parent to open a dialog or switch threads.
 * Model settings and the first thread row both rely on getMainThreadId, so they refer to the same
 * chat.
 */
import { MessageSquare, Palette } from 'lucide-react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId, isBotBusy } from '../../../shell/engineState/threads/bots';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Row } from '../../../shell/kit/Row';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ChatMascot } from '../../avatar/ChatMascot';
import { BotName } from '../name/BotName';

interface BotCardProps {
  bot: Bot;
  onChangeLook: () => void;
  onOpen: (threadId: string) => void;
}

function ModelSetting({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { onConnectAI } = useWorkspace().callbacks;
  const threadId = getMainThreadId(bot);
  // The picker and the provider status share these props, so both describe the same thread and
  // lead to the same connect callback.
  const modelProps = { botId: bot.id, threadId, onConnect: onConnectAI };
  return (
    <div className="bot-model-setting">
      <h3>{t('Модель в основном чате')}</h3>
      <Screen name="BotModelPicker" as="background" props={modelProps} />
      <div className="bot-card__settings">
        <Screen name="SurfacePicker" as="background" props={{ bot, threadId }} />
        <Screen name="BotProviderStatus" as="background" props={modelProps} />
      </div>
    </div>
  );
}

function BotThreads({ bot, onOpen }: Pick<BotCardProps, 'bot' | 'onOpen'>) {
  const { t } = useI18n();
  const main = getMainThreadId(bot);
  // The main thread has its own row above, so it is left out here, as are threads with a truthy
  // archivedAt. With the tasks a-main, trip, old (archivedAt 1) and notes of a bot whose main
  // thread is a-main, the rows are trip and notes, in that order.
  const others = bot.tasks.filter(({ threadId, archivedAt }) => threadId !== main && !archivedAt);
  // Counts the messages that the bot record holds at the moment, which is why the note speaks of
  // loaded messages. At zero the note invites the user to open the chat instead.
  const messageCount = bot.messages.length;
  return (
    <div className="bot-card__threads">
      <Row
        className="thread-row thread-row--main"
        press={{ onClick: () => onOpen(main) }}
        mark={<MessageSquare aria-hidden="true" />}
        title={<strong>{t('Основной чат')}</strong>}
        note={
          messageCount > 0
            ? t('Загружено сообщений: {value0}', { value0: messageCount })
            : t('Открыть диалог')
        }
      />
      {others.length > 0 && <h3>{t('Диалоги и задачи')}</h3>}
      {others.map(({ threadId, title, busy }) => (
        <Row
          key={threadId}
          className="thread-row"
          press={{ onClick: () => onOpen(threadId) }}
          title={title}
          note={busy ? t('Работает') : t('Открыть диалог')}
        />
      ))}
    </div>
  );
}

export function BotCard({ bot, onChangeLook, onOpen }: BotCardProps) {
  const { t } = useI18n();
  // The visible button text is the same on each card. The bot's name in the accessible label is
  // what tells the buttons apart.
  const changeLook = t('Изменить форму и цвет бота {value0}', { value0: bot.name });
  // Describes the bot as a whole, whereas each row in BotThreads shows the busy flag of its own
  // thread.
  const isBusy = isBotBusy(bot);
  return (
    <article className="surface-card bot-card">
      <Row
        isMultiline
        mark={<ChatMascot bot={bot} size={44} interactive />}
        title={<BotName bot={bot} />}
        note={bot.description || t('Ассистент Tolva')}
        end={<Pill tone={isBusy ? 'brass' : 'muted'}>{isBusy ? t('Работает') : t('Готов')}</Pill>}
      />
      <ModelSetting bot={bot} />
      <Button
        size="sm"
        className="bot-appearance-edit"
        aria-label={changeLook}
        title={changeLook}
        onClick={onChangeLook}
      >
        <Palette size={14} aria-hidden="true" />
        {t('Настроить облик')}
      </Button>
      {bot.name.trim() === 'Tolva Telegram' && (
        <div className="bot-card__telegram" data-tolva-telegram-bot="">
          <Screen name="TelegramSettingsLink" as="background" />
        </div>
      )}
      <BotThreads bot={bot} onOpen={onOpen} />
    </article>
  );
}

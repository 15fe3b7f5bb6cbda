/*
 * Shows one exchange in a dialog: its state, the bots involved, the current task and step, and the
 * time spent. The exchange carries only ids and names, so the bots are looked up in the current
 * list, and buttons for a bot that is not found there are disabled. The other buttons for bots
 * open a thread through the callback of the parent and then close the dialog.
 */
import { X } from 'lucide-react';
import { createPortal } from 'react-dom';
import type { Bot } from '../../../engine/records/types';
import { formatTime } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { Layer } from '../../../shell/kit/Layer';
import { useNow } from '../../../shell/kit/useNow';
import { activityLabel } from '../toolText';
import { formatDuration } from '../turnActivity/durations';
import type { DelegationPillsProps } from './DelegationPills';
import { ExchangeIcon, ExchangePair, TeammateAvatar } from './ExchangeParts';
import type { DelegationExchange } from './exchanges';
import { exchangeStateTitle } from './exchangeTexts';

interface DelegationDialogProps
  extends Pick<
    DelegationPillsProps,
    'bots' | 'stepsByThread' | 'activityByThread' | 'onOpenThread'
  > {
  exchange: DelegationExchange;
  onClose: () => void;
}

/**
 * Lists the task as pairs of name and value. The names double as React keys, so each must occur
 * once.
 */
function DelegationDetails({
  exchange,
  helper,
  stepsByThread,
  activityByThread,
}: Omit<DelegationDialogProps, 'bots' | 'onOpenThread' | 'onClose'> & { helper?: Bot }) {
  const { t, language } = useI18n();
  const { threadId, createdAt, finishedAt } = exchange;
  // Asks for a new time every second while the exchange is open. Once it has finished, the
  // duration is fixed and no ticking is needed.
  const now = useNow(finishedAt === undefined ? 1000 : null);
  // Stays undefined if the helper or its task is not found; the thread id is then shown in place
  // of a title.
  const thread = helper?.tasks.find((task) => task.threadId === threadId);
  // The newest step comes first, then the activity of the thread, then that of the bot as a whole.
  // The operator || also passes over empty strings, which ?? would accept.
  const activity =
    stepsByThread[threadId]?.at(-1)?.title || activityByThread[threadId] || helper?.activity;
  // The translated texts contain a colon for the value that follows. Here the value has an
  // element of its own.
  const removeColon = (text: string) => text.replace(':', '').trim();
  const details = [
    [t('Текущая задача'), thread?.title || threadId],
    [t('Текущий шаг'), activity ? activityLabel(activity) : t('Шаг ещё не начался')],
  ];
  // Without a positive start time both rows are left out, as a duration counted from 0 would span
  // decades.
  if (createdAt > 0) {
    // An exchange created at 10,000 and finished at 75,000 gives 65,000 ms; an unfinished one
    // counts up to now.
    const worked = formatDuration((finishedAt ?? now) - createdAt, language === 'ru');
    details.push(
      [
        removeColon(t('Начато: {value0}', { value0: '' })),
        formatTime(createdAt, { dateStyle: 'medium', timeStyle: 'short' }),
      ],
      [removeColon(t('Длительность: {value0}', { value0: '' })), worked],
    );
  }
  return (
    <dl>
      {details.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/** The progress of a task that one bot gave to another. */
export function DelegationDialog({
  exchange,
  bots,
  onOpenThread,
  onClose,
  ...live
}: DelegationDialogProps) {
  const { t } = useI18n();
  const { asker, helper, threadId, state } = exchange;
  // Without an asker the bot works on its own, so its name is the title. The heading below is then
  // omitted, as the pair already shows that name.
  const title = asker ? t('Делегирование') : helper.name;
  const findBot = (id: string | undefined) => bots.find((bot) => bot.id === id);
  // Undefined when the bot is no longer in the list, which disables the main button.
  const helperBot = findBot(helper.botId);
  // Closing belongs to opening: otherwise the dialog would go on covering the thread just chosen.
  const open = (bot: Bot, thread: string) => {
    onOpenThread(bot.id, thread);
    onClose();
  };
  // The chat is a CSS container, which would confine a fixed element to its own area.
  return createPortal(
    <Layer
      label={title}
      onClose={onClose}
      className="delegation-layer"
      scrimClass="delegation-scrim"
      windowClass="delegation-dialog"
      closeLabel={t('Закрыть статус делегирования')}
    >
      <header>
        <ExchangeIcon state={state} />
        <span>{exchangeStateTitle(state)}</span>
        <IconButton label={t('Закрыть статус делегирования')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <div className="delegation-pair">
        <ExchangePair exchange={exchange} bots={bots} />
      </div>
      {asker && <h2>{title}</h2>}
      <DelegationDetails exchange={exchange} helper={helperBot} {...live} />
      <Button
        variant="primary"
        disabled={!helperBot}
        onClick={() => helperBot && open(helperBot, threadId)}
      >
        {t('Открыть диалог агента')}
      </Button>
      <div className="delegation-sides">
        {[asker, helper].map((side) => {
          // An exchange without an asker has an undefined side, which renders nothing. These
          // buttons lead to the main thread of each bot, whereas the main button above opens the
          // thread of the task itself.
          const bot = findBot(side?.botId);
          return (
            side && (
              <Button
                key={side.botId ?? side.name}
                variant="ghost"
                data-delegation590-open-bot={side.botId}
                disabled={!bot}
                onClick={() => bot && open(bot, getMainThreadId(bot))}
              >
                <TeammateAvatar side={side} bots={bots} />
                {t('Открыть бота {value0}', { value0: side.name })}
              </Button>
            )
          );
        })}
      </div>
    </Layer>,
    document.body,
  );
}

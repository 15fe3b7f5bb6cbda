/*
 * Draws the dialog behind the context ring: the estimated usage, the buttons to compact or start
 * anew, and the handoff panel. Usage, selection and connection come from the engine's store, while
 * running actions and their error come from the store in `actions`. The dialog never closes
 * itself; the callbacks of its parent decide that once an action has ended.
 */
import { Archive, SquarePen } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { uiLocale } from '../../../i18n/translate';
import { formatShortcut } from '../../../shell/device/formatShortcut';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { estimateTokens, getContextWindow } from './contextUsage';
import { type ContextActions, getCompactingKey, getNewChatKey } from './createContextActions';
import type { SummaryHandoff } from './createHandoff';
import { HandoffPanel } from './HandoffPanel';

/**
 * Without a known context window there is no limit to compare with, so the text says so. A null
 * `percent` leaves out `aria-valuenow`, which marks the progress bar as indeterminate for screen
 * readers instead of claiming 0%, although the bar is drawn empty.
 */
function Usage({ percent }: { percent: number | null }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const tokens = useStore(engine, estimateTokens);
  const window = useStore(engine, getContextWindow);
  return (
    <>
      <header>
        <strong>{t('Контекст чата')}</strong>
        <span className="context-popover__size">
          {window
            ? t('Примерно {value0} токенов из {value1}', {
                value0: tokens.toLocaleString(uiLocale()),
                value1: window.toLocaleString(uiLocale()),
              })
            : t('Лимит контекста пока неизвестен')}
        </span>
      </header>
      <div
        className="context-progress"
        role="progressbar"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent ?? undefined}
        aria-label={
          percent === null
            ? t('Использование контекста неизвестно')
            : t('Контекст использован на {value0}%', { value0: percent })
        }
      >
        <span style={{ width: `${percent ?? 0}%` }} />
      </div>
      <p>{t('Оценка по загруженным сообщениям; точный размер зависит от движка и модели.')}</p>
    </>
  );
}

/**
 * `percent` is null if the context window of the model is unknown. `handoff` is only passed on to
 * the panel below.
 */
interface ContextPopoverProps {
  percent: number | null;
  actions: ContextActions;
  handoff: SummaryHandoff;
  onCompact: () => void;
  onStartFresh: () => void;
}

/** Details of the context usage, with actions to compact the context or to start a new chat. */
export function ContextPopover({
  percent,
  actions,
  handoff,
  onCompact,
  onStartFresh,
}: ContextPopoverProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Undefined while no thread is selected, which disables compacting and the handoff. Starting
  // anew needs only a bot.
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  const { running, error } = useStore(actions, (state) => state);
  // Running actions are listed by key. As this key depends on the thread, compacting one thread
  // shows no spinner after switching to another.
  const isCompacting = running.includes(getCompactingKey(threadId));
  // Keyed by the bot rather than the thread, so the spinner stays when the user switches between
  // threads of the same bot.
  const isCreatingChat = running.includes(getNewChatKey(botId));
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const isBusy = useStore(engine, (state) => state.busy);
  // Compacting and creating a chat block each other, and both block the handoff. `isBusy` is not
  // part of this: it disables only the handoff.
  const isFree = isConnected && !isCompacting && !isCreatingChat;
  const popover = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these changes may disable or remove the focused button
  useLayoutEffect(() => {
    // When the focused button is disabled or removed, the focus can fall back to the body, and
    // keyboard users would lose their place. The dialog then takes it, which its `tabIndex` of -1
    // permits. A focus anywhere else is left alone. The effect also runs on opening, so the dialog
    // takes the focus then if nothing else has it.
    if (document.activeElement !== document.body) return;
    popover.current?.focus({ preventScroll: true });
  }, [isCompacting, isCreatingChat, handoff.phase]);

  return (
    <div
      ref={popover}
      className="context-popover"
      role="dialog"
      aria-label={t('Контекст чата')}
      tabIndex={-1}
    >
      <Usage percent={percent} />
      <div className="context-actions">
        <Button size="sm" disabled={!isFree || !threadId} onClick={onCompact}>
          {isCompacting ? <Spinner /> : <Archive aria-hidden="true" />}
          {t(isCompacting ? 'Сжимаем…' : 'Сжать контекст')}
        </Button>
        <Button size="sm" disabled={!isFree || !botId} onClick={onStartFresh}>
          {isCreatingChat ? <Spinner /> : <SquarePen aria-hidden="true" />}
          {t(isCreatingChat ? 'Создаём…' : 'Начать заново')}
          <kbd>{formatShortcut('⌘⇧K')}</kbd>
        </Button>
      </div>
      {error && (
        <p className="context-error" role="alert">
          {error}
        </p>
      )}
      <HandoffPanel percent={percent} handoff={handoff} disabled={!isFree || !threadId || isBusy} />
    </div>
  );
}

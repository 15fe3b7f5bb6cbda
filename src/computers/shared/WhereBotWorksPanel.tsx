/*
 * Lets the user pick a work mode, a computer within that mode and an access level for a bot. The
 * polled computer list feeds both the rows and `useComputerBinding`, which holds the current
 * binding and does the saving. The controls send a copy of the current binding with their own
 * change to `save`, together with a key that marks them as busy. If a save needs confirmation,
 * `ConfirmAccess` works with the digest from the binding and then either saves the confirmed
 * change or cancels it. The outcome appears in one live region near the end.
 */
import { Cloud, Globe, Laptop, type LucideIcon, MessageCircle, Sparkles } from 'lucide-react';
import { useId } from 'react';
import type { WorkMode } from '../../engine/computers/workModes';
import { browserLabelForHost } from '../../engine/computersOverview';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { Row } from '../../shell/kit/Row';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import { useListFocus } from '../../shell/kit/useListFocus';
import { useStore } from '../../shell/kit/useStore';
import { ConfirmAccess } from '../../shell/screens/ConfirmAccess';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ComputerRows } from './ComputerRows';
import { StatusChip } from './ComputerStatusPill';
import { filterComputersByMode } from './computerBinding';
import { type AccessLevel, type ComputerRecord, computerRowTitle } from './computerRecord';
import { PinnedSurfaceNote } from './PinnedSurfaceNote';
import { useComputerBinding } from './useComputerBinding';
import { useComputerListPoll } from './useComputerListPoll';
import './computers.css';

interface HelpCardProps {
  computer: ComputerRecord;
  onScreen: (computer: ComputerRecord) => void;
  onAudit: (computer: ComputerRecord) => void;
}

/** Shown while a bot waits for the user's help on a computer. */
function HelpCard({ computer, onScreen, onAudit }: HelpCardProps) {
  const { t } = useI18n();
  return (
    <section className="t21-help" aria-live="polite" data-t21-help-card="">
      <StatusChip text={t('Нужна твоя помощь')} tone="orange" pulse />
      <p>{t('Бот остановился и ждёт тебя: {value0}', { value0: computerRowTitle(computer) })}</p>
      <div className="t21-actions">
        <Button variant="primary" data-t21-handover-open="" onClick={() => onScreen(computer)}>
          {t('Открыть экран и подтвердить')}
        </Button>
        <Button onClick={() => onAudit(computer)}>{t('Что делал бот')}</Button>
      </div>
    </section>
  );
}

interface WhereBotWorksPanelProps {
  /**
   * Used for the poll and the binding, and to find the open thread.
   */
  botId: string | undefined;
  threadId: string | undefined;
  /** Opens the setup of the user's own server. */
  onVps: () => void;
  /**
   * Serves both the help card and the screen buttons in the computer rows.
   */
  onScreen: (computer: ComputerRecord) => void;
  onAudit: (computer: ComputerRecord) => void;
  onManage: (computer: ComputerRecord) => void;
  /**
   * Passed to the desktop card as its `onWatch` callback, so that starting to watch there can
   * close this panel.
   */
  onClose?: () => void;
}

/**
 * The order here is the order on the screen. The titles and hints are keys for `t`, so they are
 * translated when the panel renders, and changing a text also means changing its translations.
 */
const bindingModes: { mode: WorkMode; title: string; hint: string; Icon: LucideIcon }[] = [
  {
    mode: 'chat_only',
    title: 'Только чат',
    hint: 'Без браузера и экрана — только чат и файлы',
    Icon: MessageCircle,
  },
  {
    mode: 'cloud_browser',
    title: 'Встроенный браузер',
    hint: 'Отдельный облачный браузер для сайтов и поиска',
    Icon: Globe,
  },
  {
    mode: 'cloud_computer',
    title: 'Облачный компьютер',
    hint: 'Свой рабочий стол в облаке или твой сервер',
    Icon: Cloud,
  },
  {
    mode: 'personal_bridge',
    title: 'Этот компьютер',
    hint: 'Твой Mac: приложения, файлы и браузер',
    Icon: Laptop,
  },
  {
    mode: 'auto',
    title: 'Авто',
    hint: 'Tolva сам выберет место под задачу',
    Icon: Sparkles,
  },
];

/** Selects where a bot works, and whether it asks for permission there. */
export function WhereBotWorksPanel({
  botId,
  threadId,
  onVps,
  onClose,
  ...callbacks
}: WhereBotWorksPanelProps) {
  const { t } = useI18n();
  const accessId = useId();
  const { engine } = useWorkspace();
  // Both ids have to match. If the bot or the thread is not found, this is undefined and the note
  // about a pinned place is left out.
  const thread = useStore(engine, ({ bots }) =>
    bots.find(({ id }) => id === botId)?.tasks.find((task) => task.threadId === threadId),
  );
  const poll = useComputerListPoll(botId, 5000);
  // This error is shown only while the binding has no `result` of its own, so the outcome of a
  // save is not covered by a failed poll.
  const { data, error } = poll;
  const binding = useComputerBinding(poll, botId, threadId);
  // `wanted` is the key given to `save`: a mode, a computer id or the name from the access group.
  // The same value goes to all three kinds of control, and the one that recognises its key shows
  // as busy.
  const { current, save, wanted, isBusy, result } = binding;
  // The selector names the radios of this group, as the group element itself is only focusable by
  // script.
  const group = useListFocus<HTMLDivElement>(isBusy, '[role="radio"]');
  // Until the first list arrives this is empty: the modes are shown and can be chosen, but have no
  // computers below them.
  const computers = data?.computers ?? [];
  const browser = browserLabelForHost();
  // Only the first computer that asks for a handover gets a card, even if several are waiting.
  const waitingComputer = computers.find(({ screenMode }) => screenMode === 'HANDOVER_REQUESTED');

  return (
    <div className="t21-where" data-t21-where="">
      <p className="t21-hint">
        {t('Выбери, где бот выполняет работу. Это можно сменить в любой момент.')}
      </p>
      {waitingComputer && <HelpCard computer={waitingComputer} {...callbacks} />}
      <div
        ref={group}
        className="t21-part"
        role="radiogroup"
        aria-label={t('Где работает бот')}
        onKeyDown={radioGroupArrowKeys}
        tabIndex={-1}
      >
        {bindingModes.map(({ mode, title, hint, Icon }) => {
          // Also limits which computer is marked. If the binding is `auto` but still has a
          // computer id, no row appears as chosen, because the id counts only below the current
          // mode. The current radio is the only one in the tab order; the arrow keys reach the
          // others through `radioGroupArrowKeys`.
          const isCurrent = mode === current.mode;
          // The built-in browser runs on this computer, not in the cloud.
          const isLocalBrowser = mode === 'cloud_browser' && browser.cloud === false;
          return (
            <div
              key={mode}
              className={isCurrent ? 't21-mode is-selected' : 't21-mode'}
              data-t21-mode={mode}
            >
              <Row
                press={{
                  role: 'radio',
                  'aria-checked': isCurrent,
                  tabIndex: isCurrent ? 0 : -1,
                  disabled: isBusy,
                  // Changes the mode alone. The access level is carried over, so moving the bot
                  // does not alter what it may do.
                  onClick: () => save({ ...current, mode }, mode),
                }}
                isBusy={wanted === mode}
                mark={<Icon aria-hidden="true" />}
                title={<strong>{t(title)}</strong>}
                aside={mode === 'auto' && <Pill tone="brass">{t('Рекомендуем')}</Pill>}
                note={isLocalBrowser ? browser.description : t(hint)}
                end={<SelectedCheck isOn={isCurrent} />}
                isMultiline
              />
              <ComputerRows
                list={filterComputersByMode(mode, computers)}
                choice={{
                  chosen: (isCurrent && current.computerId) || undefined,
                  saving: wanted,
                  isBusy,
                  // Sets the mode together with the computer. Choosing `shed` while `auto` is
                  // selected thus saves `cloud_computer` and `shed` in a single step, without
                  // picking the mode first.
                  onChoose: (computerId) => save({ ...current, mode, computerId }, computerId),
                }}
                onChanged={binding.reload}
                onOpenScreen={callbacks.onScreen}
                onManage={callbacks.onManage}
              />
              {mode === 'cloud_computer' && (
                <div className="t21-actions">
                  <Button size="sm" data-t21-add-server="" onClick={onVps}>
                    {t('Подключить свой сервер')}
                  </Button>
                </div>
              )}
            </div>
          );
        })}
      </div>
      {thread?.surface && thread.surfaceSource !== 'auto' && (
        <PinnedSurfaceNote surface={thread.surface} />
      )}
      <section className="t21-part">
        <h3 id={accessId}>{t('Доступ')}</h3>
        <RadioGroup
          name="t21-access"
          labelledBy={accessId}
          options={[
            { id: 'ask', label: t('Спрашивать') },
            { id: 'full_access', label: t('Полный доступ') },
          ]}
          value={current.accessLevel}
          saving={wanted}
          onChoose={(id, name) => {
            // The cast holds because the two options above are the only ids in this group. Adding
            // an option means extending `AccessLevel` too.
            const accessLevel = id as AccessLevel;
            // Unlike the saves for the mode and the computer, this one adds `applyToAllThreads`,
            // so the access level is not limited to the open thread.
            void save({ ...current, accessLevel, applyToAllThreads: true }, name);
          }}
        />
        <p className="t21-hint">
          {current.accessLevel === 'ask'
            ? t('Бот спрашивает тебя перед кликами и важными действиями.')
            : t('Бот работает сам, без карточек подтверждения.')}
        </p>
      </section>
      <p
        className={binding.hasFailed || (!result && error) ? 't21-result is-error' : 't21-result'}
        aria-live="polite"
        data-t21-result=""
      >
        {result ?? error}
      </p>
      <Screen name="DesktopCard" props={{ onWatch: onClose }} />
      <ConfirmAccess
        digest={binding.digest}
        onVerified={binding.saveConfirmed}
        onClose={binding.cancelConfirmation}
      />
    </div>
  );
}

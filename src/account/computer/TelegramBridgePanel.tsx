/*
 * Shows whether this computer is linked to the Telegram bot and offers the actions that fit that
 * state. All data comes from one useTelegramBridge call, which the panel passes down, so the
 * status line, device list and pairing form see the same state. Until the first load a skeleton is
 * shown; after it, either an explanation that the bridge is unavailable or the full panel. The
 * pairing form goes away once the computer is online or sleeping.
 */
import { Check, Laptop, Monitor, Send } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Pill } from '../../shell/kit/Pill';
import { Skeleton } from '../../shell/kit/Skeleton';
import { TelegramPairing } from './TelegramPairing';
import type { TelegramBridgeStatus } from './telegramBridge';
import {
  TELEGRAM_DEVICE_STATUS_TEXT,
  TELEGRAM_SCOPE_TEXT,
  TELEGRAM_STATUS_LINE,
} from './telegramRules';
import { useTelegramBridge } from './useTelegramBridge';
import '../../settings/layout/settings.css';
import './TelegramBridgePanel.css';

/**
 * Default pause between status requests in milliseconds; tests pass a shorter one through pollMs.
 */
const TELEGRAM_STATUS_POLL_MS = 5000;

interface StatusPillProps {
  status: TelegramBridgeStatus;
  /**
   * Locks the stop button while another bridge action is running, so two cannot overlap from here.
   */
  isBusy: boolean;
  onStop: () => void;
}

/**
 * Turns the status into one line of text with a coloured dot. The dot is hidden from screen
 * readers because the text beside it already carries the state, and role="status" lets them
 * announce changes. The task count appears only when the computer is online and has at least one
 * job.
 */
function TelegramBridgeStatusPill({ status, isBusy, onStop }: StatusPillProps) {
  const { t } = useI18n();
  // The name falls back to the translated "this computer" when it is empty as well as when it is
  // missing, since the text below uses || for it.
  const { status: state, deviceName, activeJobs } = status;
  // Wider than the test of the same name in the panel: a pending link counts here too, so the user
  // can cancel it before confirming in Telegram.
  const isLinked = state !== 'disconnected';
  // Used twice, as the button's tooltip and as the note beside it. When nothing is linked the
  // tooltip explains the disabled button instead.
  const historyText = t('История сохранится');
  return (
    <div className="tgb84-status" role="status" data-seq84-status={state}>
      <span className={`tgb84-dot tgb84-dot--${state}`} aria-hidden="true" />
      <strong>{t(TELEGRAM_STATUS_LINE[state], { name: deviceName || t('Этот компьютер') })}</strong>
      {state === 'online' && activeJobs > 0 && (
        <Pill>{t('Задач в работе: {n}', { n: activeJobs })}</Pill>
      )}
      <span className="tgb84-stop">
        <Button
          size="sm"
          disabled={!isLinked || isBusy}
          title={
            isLinked ? historyText : t('Этот компьютер ещё не подключён, отвязывать пока нечего.')
          }
          onClick={onStop}
        >
          {t('Остановить / Отвязать')}
        </Button>
        <small>{historyText}</small>
      </span>
    </div>
  );
}

/**
 * Lists the devices of the account, marking the primary one and this one; a single device can
 * carry both marks. Platforms other than 'mac' get the monitor icon.
 */
function TelegramBridgeDevices({ devices }: Pick<TelegramBridgeStatus, 'devices'>) {
  const { t } = useI18n();
  // Without this an empty list would leave a heading with nothing under it. With exactly one
  // device, a note about adding a second follows the list.
  if (devices.length === 0) return null;
  return (
    <>
      <h4>{t('Мои устройства')}</h4>
      <ul className="tgb84-devices">
        {devices.map(({ id, name, platform, status, isPrimary, isThis }) => (
          <li key={id}>
            {platform === 'mac' ? <Laptop aria-hidden="true" /> : <Monitor aria-hidden="true" />}
            <strong>{name}</strong>
            <span className={`tgb84-dot tgb84-dot--${status}`} aria-hidden="true" />
            <span>{t(TELEGRAM_DEVICE_STATUS_TEXT[status])}</span>
            {isPrimary && <Pill>{t('Главный')}</Pill>}
            {isThis && <Pill>{t('Этот')}</Pill>}
          </li>
        ))}
      </ul>
      {devices.length === 1 && (
        <small>
          {t('Пока один компьютер. Скоро можно будет добавить второй и выбрать главный.')}
        </small>
      )}
    </>
  );
}

/** Links this computer to Tolva's Telegram bot, which then runs its tasks here. */
export function TelegramBridgePanel({ pollMs = TELEGRAM_STATUS_POLL_MS }: { pollMs?: number }) {
  const { t } = useI18n();
  // The interval goes straight to the hook, and the pairing form receives this same bridge object.
  // A second hook call there would keep a separate typed code and issued code.
  const bridge = useTelegramBridge(pollMs);
  const { status, isLoaded, isBusy, notice, error } = bridge;
  // A pending link is not included, so the pairing form stays visible while the user still has to
  // confirm in Telegram. The line about the history level waits for the same condition.
  const isLinked = status.status === 'online' || status.status === 'sleeping';
  return (
    <section
      className="settings-card tgb84-panel"
      data-seq84-tg-bridge=""
      data-seq84-loaded={isLoaded}
    >
      <header className="settings-card__head">
        <Send aria-hidden="true" />
        <h3>{t('Telegram ⇄ этот компьютер')}</h3>
      </header>
      {!isLoaded && <Skeleton label={t('Загружаем…')} lines={2} />}
      {isLoaded && !status.available && (
        <p role="status">
          {t(
            'Этот Tolva не связан с ботом в Telegram: для этого нужен Tolva Cloud. Пишите ботам здесь или с телефона: он подключается в разделе «Устройства».',
          )}
        </p>
      )}
      {isLoaded && status.available && (
        <>
          <p>{t('Напишите @tolvaagent в Telegram, и работа выполнится на этом компьютере.')}</p>
          <TelegramBridgeStatusPill status={status} isBusy={isBusy} onStop={bridge.unlink} />
          {isLinked && (
            <p>{t('Сейчас: {level}', { level: t(TELEGRAM_SCOPE_TEXT[status.scope].title) })}</p>
          )}
          <TelegramBridgeDevices devices={status.devices} />
          {notice && (
            <p className="tgb84-notice" role="status">
              <Check size={16} aria-hidden="true" /> {notice}
            </p>
          )}
          {error && <FormError>{error}</FormError>}
          {!isLinked && <TelegramPairing bridge={bridge} />}
        </>
      )}
    </section>
  );
}

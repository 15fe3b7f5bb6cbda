/*
 * Presents the account's Mac as a place for the bot to work and offers at most one button. bestMac
 * picks one computer from the list, and its state selects the description and the possible action:
 * an online Mac can be chosen, while one that is paused or offline leads back to the cloud
 * browser. The choice itself is made by the caller's handlers.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { MacPermissionBadges } from './MacPermissionBadges';
import { bestMac, macDeviceState, macStatusText } from './macDevice';
import type { ConnectedMacsResult } from './macDevicesApi';
import './macs.css';

interface MacSurfaceRowProps {
  list: ConnectedMacsResult | null;
  /** Whether a change of the place is being saved. */
  busy: boolean;
  /** Whether the bot already works in the cloud browser. */
  cloudBrowserSelected: boolean;
  onFallback: () => void;
  /** Whether the bot's tools run on the Mac. */
  macSelected?: boolean;
  /**
   * Without this handler an online Mac shows neither the button to work on it nor the label that
   * the bot does.
   */
  onUseMac?: (deviceId: string) => void;
}

/** The account's Mac as a place where the bot can work. */
export function MacSurfaceRow({
  list,
  busy,
  cloudBrowserSelected,
  onFallback,
  macSelected = false,
  onUseMac,
}: MacSurfaceRowProps) {
  const { t } = useI18n();
  // Nothing is shown while the list is loading or where Macs are unavailable. A loaded list
  // without Macs goes on to the text below.
  if (!list || list.source === 'unavailable') return null;
  const mac = bestMac(list.computers);
  if (!mac) {
    return (
      <div className="mac-r17-surface" data-mac-surface-row-r17="none">
        <strong>{t('Мой Mac')}</strong>
        <p>
          {t(
            'Не подключён. Откройте Tolva.app на Mac → Настройки → Устройства → «Подключить этот Mac к облаку».',
          )}
        </p>
      </div>
    );
  }
  const state = macDeviceState(mac);
  const status = macStatusText(mac);
  // All three texts are built and the state picks one, so each state needs a key here.
  const descriptions = {
    online: t('Бот видит Mac по его живому статусу. Права включаются на самом Mac.'),
    paused: t('На Mac нажали «Пауза / Стоп». Возобновить можно только на самом Mac.'),
    offline: t(
      'Сон Mac обнаруживается с задержкой до {value0} сек. Пока Mac не в сети, задачи с ним не выполнятся.',
      { value0: mac.sleepDetectLagSec },
    ),
  }[state];
  // The way back is offered when the bot is not yet in the cloud browser, or when its tools still
  // run on the Mac. For an offline Mac with cloudBrowserSelected true, the button appears if
  // macSelected is true and is absent if it is false.
  return (
    <fieldset
      className="mac-r17-surface"
      aria-label={t('{value0} · {value1}', { value0: mac.label, value1: status })}
      data-mac-surface-row-r17={state}
      data-mac-selected-r17={macSelected}
    >
      <div className="mac-r17-surface__head">
        <span className={`mac-r17__dot is-${state}`} />
        <strong>{mac.label}</strong>
        <small>{status}</small>
      </div>
      <MacPermissionBadges computer={mac} />
      <p>{descriptions}</p>
      {state === 'online' && onUseMac && macSelected && (
        <Pill tone="success">{t('Бот работает на этом Mac')}</Pill>
      )}
      {state === 'online' && onUseMac && !macSelected && (
        <Button size="sm" disabled={busy} onClick={() => onUseMac(mac.deviceId)}>
          {t('Работать на этом Mac')}
        </Button>
      )}
      {state !== 'online' && (!cloudBrowserSelected || macSelected) && (
        <Button size="sm" variant="primary" disabled={busy} onClick={onFallback}>
          {t('Переключить на «Облачный браузер»')}
        </Button>
      )}
    </fieldset>
  );
}

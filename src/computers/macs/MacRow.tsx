import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { detectBridgePlatform } from './bridgeFinder/detectBridge';
import { MacPermissionBadges } from './MacPermissionBadges';
import { MAC_STATE_TONE, type MacDevice, macDeviceState, macStatusText } from './macDevice';

interface MacRowProps {
  mac: MacDevice;
  /**
   * Whether the row asks for confirmation. False after a cancel, so that its button gets the
   * focus back. Null if it has not asked.
   */
  isConfirming: boolean | null;
  /** Whether any Mac in the list is being disconnected. */
  isBusy: boolean;
  isRunning: boolean;
  onAsk: (isOpen: boolean) => void;
  onDisconnect: (mac: MacDevice) => void;
}

/** A link that opens the bridge app, which then connects the Mac again. */
export function ReconnectMacLink({ deviceId }: { deviceId: string }) {
  const { t } = useI18n();
  return (
    <a
      className="button button--ghost button--sm"
      href="tolva-bridge://connect"
      data-mac-reconnect-r17g={deviceId}
    >
      {t('Переподключить')}
    </a>
  );
}

export function MacRow(props: MacRowProps) {
  const { t } = useI18n();
  const { mac, isConfirming, isBusy, onAsk } = props;
  const { deviceId, label } = mac;
  const state = macDeviceState(mac);
  // The link to reconnect opens the bridge app on the computer that shows this page, so it is
  // only useful on a Mac.
  const isOnMac = detectBridgePlatform() === 'mac';
  return (
    <Row
      as="li"
      className="mac-r17__row"
      mark={<span className={`mac-r17__dot is-${state}`} />}
      title={<strong>{label}</strong>}
      aside={<Pill tone={MAC_STATE_TONE[state]}>{macStatusText(mac)}</Pill>}
      data-mac-row-r17={deviceId}
      data-mac-status-r17={state}
    >
      <MacPermissionBadges computer={mac} />
      {!mac.tccValid && (
        <p className="mac-r17__warning">
          {t(
            'macOS не подтвердила права (Запись экрана / Универсальный доступ). Откройте Tolva.app на Mac и проверьте их.',
          )}
        </p>
      )}
      {isConfirming ? (
        <Confirmation {...props} />
      ) : (
        <div className="mac-r17__actions">
          {state === 'offline' && isOnMac && <ReconnectMacLink deviceId={deviceId} />}
          <Button
            size="sm"
            autoFocus={isConfirming === false}
            disabled={isBusy}
            data-mac-revoke-r17={deviceId}
            onClick={() => onAsk(true)}
          >
            {t('Отключить компьютер')}
          </Button>
        </div>
      )}
    </Row>
  );
}

function Confirmation({ mac, isBusy, isRunning, onAsk, onDisconnect }: MacRowProps) {
  const { t } = useI18n();
  return (
    <fieldset className="mac-r17__confirm" aria-label={t('Подтвердите отключение')}>
      <p>
        {t('Отключить «{value0}»? Бот сразу потеряет доступ к этому Mac.', { value0: mac.label })}
      </p>
      <div className="mac-r17__actions">
        <Button size="sm" variant="danger" disabled={isBusy} onClick={() => onDisconnect(mac)}>
          {isRunning && <Spinner />}
          {t('Да, отключить')}
        </Button>
        <Button size="sm" variant="ghost" autoFocus disabled={isBusy} onClick={() => onAsk(false)}>
          {t('Отмена')}
        </Button>
      </div>
    </fieldset>
  );
}

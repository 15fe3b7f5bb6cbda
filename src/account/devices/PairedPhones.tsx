/*
 * Lists the phones in the given state as rows and lets the user disconnect one or limit it to the
 * home network. The rows come straight from `state`, so a changed switch or a disconnected phone
 * shows only after the parent passes a new state. The one piece of local state is the phone
 * awaiting confirmation: the row button sets it, the dialog opens while it is set, and only the
 * danger button in that dialog calls `onRevoke`.
 */
import { Smartphone } from 'lucide-react';
import { useState } from 'react';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { Switch } from '../../shell/kit/Switch';
import type { CompanionDevice, CompanionState } from './companion';

interface PairedPhonesProps {
  /**
   * Both lists are optional in this state; a missing one counts as empty.
   */
  state: CompanionState;
  disabled: boolean;
  /** Undefined if phones cannot be limited to the home network. */
  onRoutes?: (phoneId: string, where: 'local' | 'any') => void;
  onRevoke: (phoneId: string) => void;
}

export function PairedPhones({ state, disabled, onRoutes, onRevoke }: PairedPhonesProps) {
  const { t } = useI18n();
  // Holds the whole record and not just its id, so the dialog can still name the phone if a newer
  // state no longer lists it.
  const [disconnecting, setDisconnecting] = useState<CompanionDevice | null>(null);
  const { devices = [], connectedDeviceIds = [] } = state;
  // Used twice per row, as the visible text and as the label of the switch, so both stay the same.
  const homeOnly = t('Только дома (Wi‑Fi и Tailscale)');
  return (
    <div data-dev590-devices={devices.length}>
      <h4>{t('Подключённые телефоны')}</h4>
      {devices.length === 0 && <p>{t('Телефонов пока нет.')}</p>}
      <div className="rows" hidden={devices.length === 0}>
        {devices.map((phone) => (
          <Row
            key={phone.id}
            mark={<Smartphone aria-hidden="true" />}
            title={<strong>{phone.name}</strong>}
            aside={
              <>
                {connectedDeviceIds.includes(phone.id) && <Pill tone="success">{t('В сети')}</Pill>}
                {phone.route && <Pill tone="muted">{phone.route}</Pill>}
              </>
            }
            note={`${t('Последняя активность')}: ${formatDateTime(phone.lastSeenAt) ?? '—'}`}
            actions={
              <Button size="sm" disabled={disabled} onClick={() => setDisconnecting(phone)}>
                {t('Отключить')}
              </Button>
            }
          >
            {onRoutes && (
              <div className="dev590-home-only">
                {homeOnly}
                <Switch
                  label={homeOnly}
                  checked={phone.routes === 'local'}
                  disabled={disabled}
                  onChange={(on) => onRoutes(phone.id, on ? 'local' : 'any')}
                />
              </div>
            )}
          </Row>
        ))}
      </div>
      {disconnecting && (
        <AppModal
          eyebrow={t('Устройства')}
          title={t('Отключить телефон?')}
          onClose={() => setDisconnecting(null)}
        >
          <p>
            {t(
              '«{value0}» больше не сможет открывать этот Tolva. Подключить снова можно новым QR.',
              { value0: disconnecting.name },
            )}
          </p>
          <footer className="dialog-actions">
            <Button
              variant="danger"
              onClick={() => {
                // Closing first does not lose the phone: `disconnecting` is a constant of this
                // render, so the next line still reads its id. The dialog does not wait for the
                // result of the revocation.
                setDisconnecting(null);
                onRevoke(disconnecting.id);
              }}
            >
              {t('Отключить')}
            </Button>
            <Button variant="ghost" onClick={() => setDisconnecting(null)}>
              {t('Отмена')}
            </Button>
          </footer>
        </AppModal>
      )}
    </div>
  );
}

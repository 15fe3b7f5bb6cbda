/*
 * Shows the name, status and access of one signed-in device, and asks for confirmation before
 * signing it out. The component holds only the state of that question; the sign-out itself and the
 * busy flag belong to the parent. The first button opens the question, and onRevoke is called from
 * its second button alone.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import type { Device } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Spinner } from '../../shell/kit/Spinner';
import { isRecentDevice } from './deviceKind';
import { accessText, deviceStatusLine } from './deviceRules';

interface DeviceDetailProps {
  device: Device;
  /**
   * Disables the buttons while the parent works, including the one that cancels, so the question
   * cannot be closed halfway through.
   */
  busy: boolean;
  onRevoke: () => void;
}

/**
 * The class for the online state is added to the base class, so the dot keeps its shape either way
 * and the dot itself carries no text. The status line beside it gives the words.
 */
export const OnlineDot = ({ device }: { device: Device }) => (
  <span className={isRecentDevice(device) ? 'devices-r13__dot is-online' : 'devices-r13__dot'} />
);

/** The details of a signed-in device on phones, with the button that signs it out. */
export function DeviceDetail({ device, busy, onRevoke }: DeviceDetailProps) {
  const { t } = useI18n();
  /**
   * Whether the confirmation is open. Null before the first click, so that no button takes the
   * focus when the page opens.
   */
  const [isConfirming, setConfirming] = useState<boolean | null>(null);
  // Missing facts leave no stray separators: 'macOS', no browser and 'Riga' give 'macOS · Riga'.
  // With no facts at all the text is empty, and the row is left out.
  const facts = [device.os, device.browser, device.city].filter(Boolean).join(' · ');
  // The two branches replace each other, so the focused button disappears on each switch and
  // autoFocus has to place the focus again. Opening the question focuses the cancel button, so
  // pressing Enter twice does not sign the device out. Cancelling sets false rather than null,
  // which returns the focus to the first button. The question stays open after onRevoke, leaving
  // room for the spinner.
  return (
    <div className="devices-r13__detail" data-device-detail-r13={device.id}>
      <SettingsGroup>
        <SettingsRow
          label={t('Название')}
          value={device.label}
          dataAttributes={{ 'data-device-detail-name-r13': '' }}
        />
        <SettingsRow
          label={deviceStatusLine(device)}
          icon={<OnlineDot device={device} />}
          dataAttributes={{ 'data-device-detail-status-r13': '' }}
        />
        {facts && <SettingsRow label={t('Устройство')} value={facts} />}
        <SettingsRow label={t('Доступ')} value={accessText(device)} />
      </SettingsGroup>
      {isConfirming ? (
        <div className="devices-r13__confirm" role="alert">
          <p>
            {device.current
              ? t(
                  'Отключить это устройство? Вы выйдете из Tolva здесь. История и файлы сохранятся.',
                )
              : t('Отключить «{value0}»? История и файлы сохранятся.', { value0: device.label })}
          </p>
          <div className="settings-card__actions">
            <Button autoFocus disabled={busy} onClick={() => setConfirming(false)}>
              {t('Отмена')}
            </Button>
            <Button
              variant="primary"
              disabled={busy}
              data-device-revoke-confirm-r13=""
              onClick={onRevoke}
            >
              {busy && <Spinner />}
              {t('Отключить устройство')}
            </Button>
          </div>
        </div>
      ) : (
        <Button
          variant="ghost"
          className="devices-r13__revoke"
          autoFocus={isConfirming === false}
          data-device-revoke-r13=""
          disabled={busy}
          onClick={() => setConfirming(true)}
        >
          <X aria-hidden="true" />
          {t('Отключить устройство')}
        </Button>
      )}
    </div>
  );
}

/*
 * Shows an issued pairing code with its expiry time and, if there is a link, a QR code and a
 * button that copies it. Meanwhile it watches the device list of the engine and switches from
 * waiting to connected when an id appears that was not known at the time of issue. The parent owns
 * the code: closing the card and revoking the code both call onRevoke, and it is up to the parent
 * to take the card away. A failed copy is reported to the parent and also brings up a field with
 * the link.
 */
import { CircleCheck, X } from 'lucide-react';
import { useState } from 'react';
import { useCopy } from '../../content/useCopy';
import type { PairingCode } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CopyLabel } from '../../shell/kit/CopyLabel';
import { IconButton } from '../../shell/kit/IconButton';
import { LinkField } from '../../shell/kit/LinkField';
import { reveal } from '../../shell/kit/reveal';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { QrCode } from '../qr/QrCode';

/**
 * The code together with what was true when it was issued. The known ids must come from that
 * moment: a device missing from them would be taken for the new phone, and one that joined before
 * they were collected would go unnoticed.
 */
export interface IssuedPairingCode {
  code: PairingCode;
  isAdmin: boolean;
  /** The devices that were signed in when the code was created. */
  knownIds: string[];
}

interface ActivePairingCodeProps {
  issued: IssuedPairingCode;
  /**
   * Null leaves only the code to type in: the QR code, the copy button and the link field all
   * depend on the link.
   */
  link: string | null;
  /**
   * Disables both buttons that revoke the code, so that a request under way is not started twice;
   * copying stays possible.
   */
  isBusy: boolean;
  /**
   * Called by the cross in the header as well as by the button at the bottom, so closing the card
   * also means revoking the code.
   */
  onRevoke: () => void;
  /**
   * Receives a text that is already translated.
   */
  onProblem: (text: string) => void;
}

/** Stays true if the new device disconnects again. */
function useHasNewDevice({ knownIds }: IssuedPairingCode): boolean {
  const { engine } = useWorkspace();
  const [wasConnected, setWasConnected] = useState(false);
  // Compares ids rather than the number of devices, so a new phone is noticed even if a known
  // device leaves at the same time. With "old" known, the list "old", "phone" gives true.
  const isConnected = useStore(engine, ({ devices }) =>
    devices.some(({ id }) => !knownIds.includes(id)),
  );
  // React allows a component to set its own state while rendering; the check of wasConnected keeps
  // this from repeating endlessly. The flag lasts as long as the component stays mounted and is
  // not reset when another code is passed in.
  if (isConnected && !wasConnected) setWasConnected(true);
  return wasConnected || isConnected;
}

/** A pairing code that can still be used, and whether a device has connected with it. */
export function ActivePairingCode({
  issued,
  link,
  isBusy,
  onRevoke,
  onProblem,
}: ActivePairingCodeProps) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy();
  // Controls the link field at the bottom, from which the user can copy by hand. It disappears
  // again after a copy that works.
  const [hasCopyFailed, setCopyFailed] = useState(false);
  const { code, isAdmin } = issued;
  const hasConnected = useHasNewDevice(issued);
  const copyLink = async (text: string) => {
    const isDone = await copy(text);
    setCopyFailed(!isDone);
    if (!isDone) onProblem(t('Не удалось скопировать — выделите ссылку вручную'));
  };
  return (
    <div
      ref={reveal}
      className="devices__offer"
      data-pair-offer566=""
      data-pair-scope566={isAdmin ? 'admin' : 'client'}
    >
      <header>
        <span>
          <strong>{t('Отсканируйте или введите код')}</strong>
          <small>
            {t('Действует до {value0}', { value0: formatDateTime(code.expiresAt) ?? '—' })}
          </small>
        </span>
        <IconButton label={t('Закрыть и отозвать код')} disabled={isBusy} onClick={onRevoke}>
          <X />
        </IconButton>
      </header>
      <div className="devices__way-in">
        {link && (
          <div data-pair-qr589={link}>
            <QrCode text={link} title={t('QR-код для телефона')} size={184} color="#111111" />
          </div>
        )}
        <div>
          <output className="devices__code">{code.code}</output>
          {link && (
            <div>
              <Button size="sm" onClick={() => copyLink(link)}>
                <CopyLabel isCopied={isCopied}>{t('Копировать ссылку')}</CopyLabel>
              </Button>
            </div>
          )}
          <p
            className="devices__waiting"
            role="status"
            data-pair-waiting-r17={hasConnected ? 'arrived' : 'waiting'}
          >
            {hasConnected ? <CircleCheck aria-hidden="true" /> : <Spinner />}
            {hasConnected ? t('Телефон подключился') : t('Ждём телефон…')}
          </p>
          <p>
            {isAdmin
              ? t('Полный доступ (admin): подписки, боты и настройки.')
              : t('Только чат и подтверждения.')}
          </p>
        </div>
      </div>
      {link && hasCopyFailed && <LinkField url={link} />}
      <p>
        {t(
          'На другом устройстве откройте Tolva и выберите подключение по коду. Никому не передавайте код.',
        )}
      </p>
      <div>
        <Button size="sm" variant="ghost" disabled={isBusy} onClick={onRevoke}>
          {t('Отозвать код')}
        </Button>
      </div>
    </div>
  );
}

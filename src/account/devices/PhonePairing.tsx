/*
 * Shows a QR code that lets a phone open this Tolva through its Tailscale address. The code and
 * the `change` action come from `usePhoneCode` through the props, and this component picks the
 * view from two facts: whether there is an address and whether a code is open. Without an address
 * it explains what to switch on, with an address alone it offers to show a code, and with both it
 * hands over to `ActiveCode`.
 */
import { useState } from 'react';
import { writeClipboardText } from '../../content/clipboard';
import type { PairingCode } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { LinkField } from '../../shell/kit/LinkField';
import { QrCode } from '../qr/QrCode';
import {
  type CompanionState,
  phonePairingLink,
  shownProblem,
  tailnetShareOrigin,
} from './companion';
import type { usePhoneCode } from './usePhoneCode';

/**
 * Takes whatever the hook returns as props, so a change to its result changes this component's
 * props as well.
 */
interface PhonePairingProps extends ReturnType<typeof usePhoneCode> {
  state: CompanionState;
  disabled: boolean;
  onCopied: (wasCopied: boolean) => void;
}

/** Pairs a phone through the HTTPS address in the Tailscale network. */
export function PhonePairing({ state, code, disabled, ...rest }: PhonePairingProps) {
  const { t } = useI18n();
  const { change, cancelFailure } = rest;
  const hasAddress = tailnetShareOrigin(state) !== null;
  // Falsy unless the last cancellation failed. It is shown only while a code is open, because the
  // warning says that this code still works.
  const cancelError =
    cancelFailure && t('Код не отозван и всё ещё действует: {value0}', { value0: cancelFailure });
  // Shared by two views, so a code can still be closed after the Tailscale address has gone away.
  const close = (
    <Button size="sm" variant="ghost" disabled={disabled} onClick={() => change('pair-close')}>
      {t('Закрыть код')}
    </Button>
  );
  return (
    <div
      className="dev590-pair"
      data-dev590-pair={code ? 'open' : 'closed'}
      data-dev590-https={hasAddress ? 'on' : 'off'}
    >
      {!hasAddress && (
        <>
          <p>{t('Включите Tailscale выше, чтобы получить HTTPS-адрес и QR-код для телефона.')}</p>
          {shownProblem(state) && <p>{shownProblem(state)}</p>}
          {code && close}
          {code && cancelError && <p role="alert">{cancelError}</p>}
        </>
      )}
      {hasAddress && !code && (
        <Button variant="primary" disabled={disabled} onClick={() => change('pair')}>
          {t('Показать QR для телефона')}
        </Button>
      )}
      {hasAddress && code && (
        <>
          <ActiveCode {...rest} code={code} state={state} disabled={disabled} close={close} />
          {cancelError && (
            <div role="alert">
              <p>{cancelError}</p>
              <Button
                size="sm"
                disabled={disabled}
                onClick={() => change('pair-close', t('Код отозван'))}
              >
                {t('Отозвать ещё раз')}
              </Button>
            </div>
          )}
        </>
      )}
    </div>
  );
}

/**
 * Here the code is required: the parent renders this part only when one exists. The cancellation
 * error stays with the parent, which shows it below.
 */
type ActiveCodeProps = Omit<PhonePairingProps, 'code' | 'cancelFailure'> & {
  code: PairingCode;
  close: React.ReactNode;
};

function ActiveCode({ state, code, disabled, change, onCopied, close }: ActiveCodeProps) {
  const { t } = useI18n();
  // May be missing, in which case the QR code and the copy button are left out and the typed code
  // remains.
  const link = phonePairingLink(state, code.code);
  const [hasCopyFailed, setCopyFailed] = useState(false);
  // Reports the outcome to the parent either way. A failed copy also reveals the link as a field
  // to copy by hand, and a later success hides it again.
  const copy = async (text: string) => {
    const isDone = await writeClipboardText(text);
    setCopyFailed(!isDone);
    onCopied(isDone);
  };
  // An expiry of 0 gives false, so the line with the end time is left out instead of showing a
  // date in 1970.
  const until = code.expiresAt > 0 && formatDateTime(code.expiresAt);
  return (
    <>
      {link && <QrCode text={link} title={t('QR-код для телефона')} size={184} color="#111111" />}
      <output className="devices__code">{code.code}</output>
      <p>
        {t('QR обновляется сам каждые 100 секунд.')}{' '}
        {until && t('Действует до {value0}', { value0: until })}
      </p>
      {link && hasCopyFailed && <LinkField url={link} />}
      <div className="settings-card__actions">
        <Button size="sm" disabled={disabled} onClick={() => change('renew', t('Новый код'))}>
          {t('Новый код')}
        </Button>
        {link && (
          <Button size="sm" onClick={() => copy(link)}>
            {t('Копировать ссылку')}
          </Button>
        )}
        {close}
      </div>
    </>
  );
}

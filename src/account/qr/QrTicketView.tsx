/*
 * Presents a sign-in ticket in two forms: as a QR code with the link for the phone's camera, and
 * as a plain token to type or copy. The view only displays; the polling that its last line refers
 * to belongs to the hook of the parent component.
 */
import { Suspense } from 'react';
import { useCopy } from '../../content/useCopy';
import { publicOrigin } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';
import { cloudQrLink, type QrTicket } from './cloudQr';

/**
 * Loaded on first display, so the QR encoder is not part of the initial download. Meanwhile
 * Suspense leaves the picture empty, and the instructions and the token can already be used.
 */
const QrCode = lazyNamed(() => import('./QrCode'), 'QrCode');

const COPIED_MS = 1800;

/** The QR code for the phone with instructions, and the same code as text. */
export function QrTicketView({ token, origin }: Pick<QrTicket, 'token' | 'origin'>) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy(COPIED_MS);
  const link = cloudQrLink(token, origin);
  const { host } = new URL(origin ?? publicOrigin());
  return (
    <>
      <div className="cloudqr-r15__picture" data-cloudqr-link-r15={link}>
        <Suspense fallback={null}>
          <QrCode text={link} title={t('QR-код для входа')} size={208} />
        </Suspense>
      </div>
      <ol>
        <li>{t('Откройте Tolva на телефоне, где вы уже вошли ({value0}).', { value0: host })}</li>
        <li>{t('Настройки → Устройства → «Авторизовать свой компьютер».')}</li>
        <li>{t('Наведите камеру на этот QR-код и подтвердите вход.')}</li>
      </ol>
      <div className="cloudqr-r15__code">
        <p>{t('Код входа (если камера не читает QR):')}</p>
        <code>{token}</code>
        <Button size="sm" onClick={() => copy(token)}>
          {isCopied ? t('Скопировано') : t('Копировать')}
        </Button>
        <p>{t('Или нажмите «Авторизовать свой компьютер» → введите код входа вручную.')}</p>
      </div>
      <p role="status">
        <Spinner />
        {t('Ждём подтверждения на телефоне…')}
      </p>
    </>
  );
}

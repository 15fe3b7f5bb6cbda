/*
 * Shows three independent ways to handle sign-in: a one-time code for another device, a scan that
 * signs in another computer, and signing out here. The code and sign-out sections each have their
 * own `useAction`, so a running request disables only the button of its own section. The window
 * itself holds no state and just passes `onClose` down.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { createPairingCodeWithLink, UNREACHABLE_TEXT } from '../devices/pairingCodeLink';
import { ScanButton } from '../qr/ScanButton';
import { useUnsentCount } from './useUnsentCount';
import './SessionWindow.css';

function OtherDevice() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction();
  // Null stands both for no code requested yet and for a request that yielded none; the error text
  // tells them apart.
  const [offer, setOffer] = useState<Awaited<ReturnType<typeof createPairingCodeWithLink>>>(null);
  const createCode = () =>
    run('code', async () => {
      const next = await createPairingCodeWithLink(engine.api, { scopes: ['client'] });
      // Set even when the result is null, so an older code disappears as the error appears. If the
      // request throws instead, this line is not reached and the older code stays.
      setOffer(next);
      if (!next) setError(t(UNREACHABLE_TEXT));
    });
  // Of the link only the origin is shown, without path or query, since the code is typed in by
  // hand. Without a link the text names just the app.
  return (
    <section className="session-window__part">
      <h3>{t('Другое устройство')}</h3>
      {offer ? (
        <>
          <p>
            {offer.link
              ? t('Откройте там {value0} и введите этот код. Он действует три минуты.', {
                  value0: new URL(offer.link).origin,
                })
              : t('Откройте там Tolva и введите этот код. Он действует три минуты.')}
          </p>
          <output className="session-window__code">{offer.code.code}</output>
        </>
      ) : (
        <p>{t('Одноразовый код откроет это пространство на другом устройстве.')}</p>
      )}
      {error && <FormError>{error}</FormError>}
      <Button disabled={running !== null} onClick={createCode}>
        {offer ? t('Новый код') : t('Показать код')}
      </Button>
    </section>
  );
}

/**
 * Works the other way round from `OtherDevice`: the other computer displays the code and this
 * device scans it.
 */
function OtherComputer() {
  const { t } = useI18n();
  return (
    <section className="session-window__part">
      <h3>{t('Другой компьютер')}</h3>
      <p>{t('Нажмите там «Войти с телефона (QR)» и наведите камеру на код.')}</p>
      <ScanButton>{t('Авторизовать свой компьютер')}</ScanButton>
    </section>
  );
}

function SignOut({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // `run` receives `engine.logout` detached from its object, so that method must not rely on
  // `this` being the engine.
  const { running, run } = useAction();
  const unsent = useUnsentCount();
  // Unsent messages warn but do not block. With a count of 2 the text names the 2 and a button to
  // stay appears, while signing out remains possible; with 0 only the sign-out button is there.
  return (
    <section className="session-window__part">
      <h3>{t('Выйти')}</h3>
      <p>
        {unsent > 0
          ? t(
              'Ещё не отправлено: {value0}. Эти сообщения останутся на устройстве и уйдут, когда вы снова войдёте.',
              {
                value0: unsent,
              },
            )
          : t('Чаты останутся в Tolva, а это устройство их забудет.')}
      </p>
      <div className="session-window__actions">
        {unsent > 0 && <Button onClick={onClose}>{t('Остаться')}</Button>}
        <Button
          variant="danger"
          disabled={running !== null}
          onClick={() => run('leave', engine.logout)}
        >
          {t('Выйти')}
        </Button>
      </div>
    </section>
  );
}

/** Connects another device, or signs out this one. */
export function SessionWindow({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  return (
    <AppModal title={t('Вход и устройства')} onClose={onClose}>
      <div className="session-window">
        <OtherDevice />
        <OtherComputer />
        <SignOut onClose={onClose} />
      </div>
    </AppModal>
  );
}

import { useEffect, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { isLoopbackHost } from '../../engine/hosts';
import { isOwnerBrowser } from '../../engine/ownerBrowser';
import { logout } from '../../engine/signIn';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';
import { useQuery } from '../../shell/kit/useQuery';
import { lastSignInMethod } from '../session/lastSignInMethod';

/**
 * Lets the owner in on the engine's own computer. After signing out, a button is enough there,
 * because the owner may have no other device that could create a code. In a new browser, the owner
 * needs the address that the engine prints.
 */
export function OwnerSignIn({ onConnected }: { onConnected: () => Promise<boolean> }) {
  const { t } = useI18n();
  const { answer: isOwner, isLoading, reload } = useQuery('', isOwnerBrowser);
  const { running, run, error } = useAction();
  const [wasStranger, setWasStranger] = useState(false);
  if (isOwner === false && !wasStranger) setWasStranger(true);

  // The owner may open the printed address in another tab.
  useEffect(() => {
    const lookAgain = () => {
      if (!document.hidden) reload();
    };
    document.addEventListener('visibilitychange', lookAgain);
    return () => document.removeEventListener('visibilitychange', lookAgain);
  }, [reload]);
  const hasBecomeOwner = wasStranger && isOwner === true;
  useEffect(() => {
    if (hasBecomeOwner) void onConnected();
  }, [hasBecomeOwner, onConnected]);

  if (!isLoopbackHost()) return null;
  if (isOwner === false) {
    return (
      <section className="pairing-screen__note">
        <p>
          {t(
            'Вы за компьютером, на котором работает Tolva? Выполните «npm start» в папке Tolva и откройте адрес, который появится, или вставьте его сюда.',
          )}
        </p>
      </section>
    );
  }
  // Reserves the space while loading, because the code field is below.
  const isChecking = isLoading && isOwner === null;
  if (!isChecking && !isOwner) return null;
  const enter = () =>
    run('enter', async () => {
      await logout(new EngineClient());
      lastSignInMethod.set(null);
      await onConnected();
    });
  return (
    <section
      className="pairing-screen__note"
      style={{ visibility: isChecking ? 'hidden' : undefined }}
    >
      <p>{t('Вы за компьютером, на котором работает Tolva. Его владельцу код не нужен.')}</p>
      <Button disabled={running !== null} onClick={enter}>
        {t('Продолжить как владелец')}
      </Button>
      {error && <FormError>{error}</FormError>}
    </section>
  );
}

import { EngineClient } from '../../engine/client/EngineClient';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { isLoopbackHost } from '../../engine/hosts';
import { asRecord } from '../../engine/records/coerce';
import { logout } from '../../engine/signIn';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';
import { useQuery } from '../../shell/kit/useQuery';
import { lastSignInMethod } from '../session/lastSignInMethod';

/**
 * Returns the kind of session that a request without cookies gets from the engine's own computer:
 * "loopback" for its owner, "anonymous" if everybody has to sign in.
 */
async function getLocalSessionKind(): Promise<unknown> {
  if (!isLoopbackHost()) return null;
  const { body } = await fetchEngineJson('/api/auth/session', { credentials: 'omit' });
  return asRecord(body).kind;
}

/**
 * Lets the owner sign in again with a button after signing out on the engine's own computer. A
 * code is not required there, because the owner may have no other device that could create one.
 * If everybody has to sign in, explains that the engine shows a code in its terminal.
 */
export function OwnerSignIn({ onConnected }: { onConnected: () => Promise<boolean> }) {
  const { t } = useI18n();
  const { answer: sessionKind, isLoading } = useQuery('', getLocalSessionKind);
  const { running, run, error } = useAction();
  if (sessionKind === 'anonymous') {
    return (
      <section className="pairing-screen__note">
        <p>
          {t(
            'Tolva работает на этом компьютере. Код — в окне терминала, где он запущен; после перезапуска там появится новый.',
          )}
        </p>
      </section>
    );
  }
  // Reserves the space while loading, because the code field is below.
  const isChecking = isLoading && isLoopbackHost();
  if (!isChecking && sessionKind !== 'loopback') return null;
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

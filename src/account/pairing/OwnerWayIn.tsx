import { EngineClient } from '../../engine/client/EngineClient';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { isLoopbackHost } from '../../engine/client/loopback';
import { asRecord } from '../../engine/records/coerce';
import { logout } from '../../engine/signIn';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';
import { useQuery } from '../../shell/kit/useQuery';
import { lastWay } from '../session/lastWay';

/** What the engine calls whoever comes from its own computer without a session: its owner, or nobody. */
async function askWhoComes(): Promise<unknown> {
  if (!isLoopbackHost()) return null;
  const { body } = await fetchEngineJson('/api/auth/session', { credentials: 'omit' });
  return asRecord(body).kind;
}

/**
 * A session that ends at the engine's own computer never turns into that of its owner by itself.
 * No code could be had there, so the owner says that it is them. Where everybody signs in, the engine
 * shows a code in its terminal.
 */
export function OwnerWayIn({ onConnected }: { onConnected: () => Promise<boolean> }) {
  const { t } = useI18n();
  const { answer: comer, isLoading } = useQuery('', askWhoComes);
  const { running, run, error } = useAction();
  if (comer === 'anonymous') {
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
  // Until the answer is there its room is kept: the field for the code stands below.
  const isAwaited = isLoading && isLoopbackHost();
  if (!isAwaited && comer !== 'loopback') return null;
  const enter = () =>
    run('enter', async () => {
      await logout(new EngineClient());
      lastWay.set(null);
      await onConnected();
    });
  return (
    <section
      className="pairing-screen__note"
      style={{ visibility: isAwaited ? 'hidden' : undefined }}
    >
      <p>{t('Вы за компьютером, на котором работает Tolva. Его владельцу код не нужен.')}</p>
      <Button disabled={running !== null} onClick={enter}>
        {t('Продолжить как владелец')}
      </Button>
      {error && <FormError>{error}</FormError>}
    </section>
  );
}

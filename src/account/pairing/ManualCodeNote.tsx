/*
 * Tells the user where to create a pairing code and offers the sign-in by mail as another way,
 * either through a callback or as a link.
 */
import { cloudOrigins } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

/** Explains where to get a code, for users who came here to enter one. */
export function ManualCodeNote({ onUseEmail }: { onUseEmail: (() => void) | undefined }) {
  const { t } = useI18n();
  // Only the first address is used. If the list is empty and there is no `onUseEmail`, the note
  // shows the instructions alone.
  const [cloud] = cloudOrigins();
  const email = t('Войти по почте');
  return (
    <section className="pairing-screen__note" data-pair-manual-r12="">
      <strong>{t('Введите код подключения')}</strong>
      <p>{t('На компьютере: Tolva → Настройки → Устройства → «Создать код подключения».')}</p>
      {onUseEmail ? (
        <Button size="sm" onClick={onUseEmail}>
          {email}
        </Button>
      ) : (
        cloud && <a href={cloud}>{email}</a>
      )}
    </section>
  );
}

/*
 * Shows the brand, a spinner and one line of text while the connection is checked or an invite is
 * followed.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { usePendingInvite } from '../device/pendingInvites';
import { BrandMark } from '../kit/BrandMark';
import { Spinner } from '../kit/Spinner';
import type { Theme } from '../theme/useThemePreference';
import './BootScreen.css';

export function BootScreen({ theme, invited }: { theme: Theme; invited?: 'room' }) {
  const { t } = useI18n();
  // A pending invite wins over `invited`, which covers the time after the invite was taken. With
  // neither, the attribute is left out and the general text appears.
  const kind = usePendingInvite()?.kind ?? invited;
  return (
    <main className="boot-screen" data-theme={theme} data-r20e-boot={kind}>
      <BrandMark />
      <strong>Tolva</strong>
      <p>
        <Spinner label={t('Проверка подключения')} />
        {t(kind ? 'r20e.boot_invite' : 'Проверяем подключение к вашему рабочему пространству…')}
      </p>
    </main>
  );
}

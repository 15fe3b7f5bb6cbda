import { useI18n } from '../../i18n/I18nProvider';
import { usePendingInvite } from '../device/pendingInvites';
import { BrandMark } from '../kit/BrandMark';
import { Spinner } from '../kit/Spinner';
import type { Theme } from '../theme/useThemePreference';
import './BootScreen.css';

export function BootScreen({ theme }: { theme: Theme }) {
  const { t } = useI18n();
  const invite = usePendingInvite();
  return (
    <main className="boot-screen" data-theme={theme} data-r20e-boot={invite?.kind}>
      <BrandMark />
      <strong>Tolva</strong>
      <p>
        <Spinner label={t('Проверка подключения')} />
        {t(invite ? 'r20e.boot_invite' : 'Проверяем подключение к вашему рабочему пространству…')}
      </p>
    </main>
  );
}

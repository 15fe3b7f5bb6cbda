import { MonitorSmartphone } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { Button } from '../../shell/kit/Button';

/** Stands on phones in the place of a page that needs room, with the way to that page. */
export function DesktopOnlyNotice() {
  const { t } = useI18n();
  const { setOverride } = useDeviceProfile();
  return (
    <div role="tabpanel" className="settings-notice" data-desktop-only-notice-w1="">
      <MonitorSmartphone aria-hidden="true" />
      <p>{t('Этот раздел доступен в полной версии (Desktop) или в приложении на компьютере.')}</p>
      <Button data-mobile-desktop-override-btn="" onClick={() => setOverride('desktop')}>
        {t('Показать полную версию (Desktop)')}
      </Button>
    </div>
  );
}

import { Smartphone } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { useDeviceProfile } from './useDeviceProfile';
import './DesktopOverrideBar.css';

/** A bar on phones that show the desktop layout. Its button returns to the phone layout. */
export function DesktopOverrideBar() {
  const { t } = useI18n();
  const { setOverride } = useDeviceProfile();
  const label = t('Полная версия (Desktop)');
  return (
    <section className="mobile-return-w1" data-mobile-return-bar="" aria-label={label}>
      <span>{label}</span>
      <Button size="sm" data-mobile-return-btn="" onClick={() => setOverride('auto')}>
        <Smartphone size={16} aria-hidden />
        {t('Режим телефона')}
      </Button>
    </section>
  );
}

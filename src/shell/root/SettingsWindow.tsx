import { X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { useR18Ui } from '../device/useR18Ui';
import { AppModal } from '../kit/AppModal';
import { IconButton } from '../kit/IconButton';
import { SheetLayer } from '../kit/SheetLayer';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import './SettingsWindow.css';

export function SettingsWindow() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const isR18 = useR18Ui();
  const { isOverriddenDesktop } = useDeviceProfile();
  const onClose = navigation.close;
  const title = t('Настройки');

  if (isOverriddenDesktop) {
    return (
      <div
        className="mobile-override-settings-w1"
        data-mobile-override-settings=""
        role="dialog"
        aria-label={title}
        onKeyDown={(event) => event.key === 'Escape' && onClose()}
      >
        <header>
          <strong>{title}</strong>
          <IconButton label={t('Закрыть')} onClick={onClose}>
            <X />
          </IconButton>
        </header>
        <div>
          <Screen name="SettingsShell" />
        </div>
      </div>
    );
  }
  if (!isR18) {
    return (
      <AppModal title={title} className="settings-modal" onClose={onClose}>
        <Screen name="SettingsShell" />
      </AppModal>
    );
  }
  return (
    <SheetLayer
      label={title}
      className="r18-settings-layer"
      testId="settings-r18"
      onClose={onClose}
    >
      <Screen name="SettingsHome" props={{ onClose }} />
    </SheetLayer>
  );
}

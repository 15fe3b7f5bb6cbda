import { X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { AppModal } from '../kit/AppModal';
import { IconButton } from '../kit/IconButton';
import { SheetLayer } from '../kit/SheetLayer';
import type { RootParts, ThemeChoice } from './rootParts';
import { Screen } from './Screen';
import { useSettingsProps } from './settingsProps';
import type { Ways } from './ways';
import './SettingsWindow.css';

interface SettingsWindowProps {
  root: RootParts;
  ways: Ways;
  theme: ThemeChoice;
  isR18: boolean;
}

export function SettingsWindow({ root, ways, theme, isR18 }: SettingsWindowProps) {
  const { t } = useI18n();
  const { isOverriddenDesktop } = useDeviceProfile();
  const { shell, home } = useSettingsProps(root, ways, theme);
  const onClose = root.navigation.close;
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
          <Screen name="SettingsShell" props={shell} />
        </div>
      </div>
    );
  }
  if (!isR18) {
    return (
      <AppModal title={title} className="settings-modal" onClose={onClose}>
        <Screen name="SettingsShell" props={shell} />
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
      <Screen name="SettingsHome" props={{ ...home, onClose }} />
    </SheetLayer>
  );
}

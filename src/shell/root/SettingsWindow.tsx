import { X } from 'lucide-react';
import { type KeyboardEvent, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useCareOfTyping } from '../../settings/frame/useCareOfTyping';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { useR18Ui } from '../device/useR18Ui';
import { AppModal } from '../kit/AppModal';
import { IconButton } from '../kit/IconButton';
import { isComposingKey } from '../kit/isComposingKey';
import { SheetLayer } from '../kit/SheetLayer';
import { useBack } from '../kit/useBack';
import { useTakeFocus } from '../kit/useTakeFocus';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import './SettingsWindow.css';

export function SettingsWindow() {
  const { leave, question } = useCareOfTyping(useWorkspace().navigation.close);
  return (
    <>
      <OpenSettings onClose={leave} />
      {question}
    </>
  );
}

function OpenSettings({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const isR18 = useR18Ui();
  const { isOverriddenDesktop } = useDeviceProfile();
  const title = t('Настройки');
  const closeByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || isComposingKey(event.nativeEvent))
      return;
    // What is pressed in a dialog above the settings comes by here too.
    const dialog = (event.target as Element).closest('dialog, [role="dialog"]');
    if (dialog !== event.currentTarget) return;
    // Otherwise a second Escape closes a window of the platform, whatever is asked here.
    event.preventDefault();
    onClose();
  };

  if (isOverriddenDesktop) return <WideSettings onClose={onClose} onKeyDown={closeByKey} />;
  if (!isR18) {
    return (
      <AppModal title={title} className="settings-modal" onClose={onClose} onKeyDown={closeByKey}>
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

interface WideSettingsProps {
  onClose: () => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** On a phone that shows the full version; the way back to the phone's own stays in reach above. */
function WideSettings({ onClose, onKeyDown }: WideSettingsProps) {
  const { t } = useI18n();
  const title = t('Настройки');
  const part = useRef<HTMLDivElement>(null);
  useTakeFocus(part);
  useBack(onClose);
  return (
    <div
      ref={part}
      tabIndex={-1}
      className="mobile-override-settings-w1"
      data-mobile-override-settings=""
      role="dialog"
      aria-label={title}
      onKeyDown={onKeyDown}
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

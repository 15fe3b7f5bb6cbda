/*
 * Shows the settings in one of three frames, chosen by the device profile and the interface
 * version. The ways to close them, such as Escape, the close button and going back, lead to the
 * same requestClose, which comes from the guard for unsaved input. The guard gets the navigation's
 * close function, and its confirm dialog is drawn beside the settings, not inside them. A new way
 * to close should take the same path, or typed text could be lost without a question.
 */
import { X } from 'lucide-react';
import { type KeyboardEvent, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useUnsavedInputGuard } from '../../settings/layout/useUnsavedInputGuard';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { useR18Ui } from '../device/useR18Ui';
import { AppModal } from '../kit/AppModal';
import { IconButton } from '../kit/IconButton';
import { isComposingKey } from '../kit/isComposingKey';
import { SheetLayer } from '../kit/SheetLayer';
import { useBack } from '../kit/useBack';
import { useInheritFocus } from '../kit/useInheritFocus';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import './SettingsWindow.css';

export function SettingsWindow() {
  const { requestClose, confirmDialog } = useUnsavedInputGuard(useWorkspace().navigation.close);
  return (
    <>
      <OpenSettings onClose={requestClose} />
      {confirmDialog}
    </>
  );
}

function OpenSettings({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const isModernUi = useR18Ui();
  const { isOverriddenDesktop } = useDeviceProfile();
  const title = t('Настройки');
  const closeByKey = (event: KeyboardEvent) => {
    // A prevented event was already handled further down, and an Escape during text composition
    // belongs to the input method.
    if (event.key !== 'Escape' || event.defaultPrevented || isComposingKey(event.nativeEvent))
      return;
    // Ignores key presses in a dialog above the settings, which also arrive here.
    const dialog = (event.target as Element).closest('dialog, [role="dialog"]');
    // Here closest() finds the innermost dialog around the pressed element. If that is not the
    // element with this handler, the key belongs to another dialog.
    if (dialog !== event.currentTarget) return;
    // The browser would otherwise close the `<dialog>` on a second Escape, even while the user is
    // asked about unsaved text.
    event.preventDefault();
    onClose();
  };

  // The overridden desktop layout is tested first, so it wins whichever interface version is on.
  if (isOverriddenDesktop) return <WideSettings onClose={onClose} onKeyDown={closeByKey} />;
  if (!isModernUi) {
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

/**
 * The settings on a phone that shows the desktop layout. The bar that leads back to the phone
 * layout stays visible above them.
 */
function WideSettings({ onClose, onKeyDown }: WideSettingsProps) {
  const { t } = useI18n();
  const title = t('Настройки');
  const dialog = useRef<HTMLDivElement>(null);
  useInheritFocus(dialog);
  useBack(onClose);
  // The dialog role matters for the keyboard too: closeByKey compares the closest dialog with this
  // div, so Escape would be ignored without it. The negative tabIndex lets scripts focus the div
  // while keeping it out of the Tab order.
  return (
    <div
      ref={dialog}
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

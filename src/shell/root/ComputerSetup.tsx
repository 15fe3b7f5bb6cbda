/*
 * Shows the setup wizard in a modal while the overlay in the navigation store is 'computerSetup'.
 * The modal and the wizard close through the same `navigation.close`.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../kit/AppModal';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';

/** The first-run setup of a computer, before and after the sign-in. */
export function ComputerSetup() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const isOpen = useStore(navigation, (state) => state.overlay === 'computerSetup');
  const autoConnect = useStore(navigation, (state) => state.autoConnect);
  // Must stay below the hooks, since React needs them to run in the same order on every render.
  if (!isOpen) return null;
  return (
    <AppModal
      title={t('Настройка компьютера')}
      className="computer-setup-modal-468"
      onClose={navigation.close}
    >
      <Screen name="ComputerSetupWizard" props={{ autoConnect, onClose: navigation.close }} />
    </AppModal>
  );
}

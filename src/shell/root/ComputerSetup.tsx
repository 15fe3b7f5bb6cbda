import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../kit/AppModal';
import { useStore } from '../kit/useStore';
import type { RootParts } from './rootParts';
import { Screen } from './Screen';

/** The first-run setup of a computer, before and after the sign-in. */
export function ComputerSetup({ root: { engine, navigation } }: { root: RootParts }) {
  const { t } = useI18n();
  const isOpen = useStore(navigation, (state) => state.overlay === 'computerSetup');
  const autoConnect = useStore(navigation, (state) => state.autoConnect);
  if (!isOpen) return null;
  return (
    <AppModal
      title={t('Настройка компьютера')}
      className="computer-setup-modal-468"
      onClose={navigation.close}
    >
      <Screen
        name="ComputerSetupWizard"
        props={{ engine, autoConnect, onClose: navigation.close }}
      />
    </AppModal>
  );
}

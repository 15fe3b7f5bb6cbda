import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { useAction } from '../../../shell/kit/useAction';
import { ProviderModal } from './ProviderModal';
import { ProviderWays } from './ProviderWays';

interface ProviderDialogProps {
  instance: ProviderInstance;
  onClose: () => void;
}

/** One provider, and what can be done with it. */
export function ProviderDialog({ instance, onClose }: ProviderDialogProps) {
  const { t } = useI18n();
  const action = useAction();
  return (
    <ProviderModal
      eyebrow={t('ИИ и модели')}
      title={instance.displayName}
      isBusy={action.running !== null}
      onClose={onClose}
    >
      <ProviderWays instance={instance} action={action} onClose={onClose} />
    </ProviderModal>
  );
}

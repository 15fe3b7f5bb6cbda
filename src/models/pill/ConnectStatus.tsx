import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { isInstanceReady } from '../instances';
import { readinessText } from '../providers/readinessText';
import { wantProvider } from '../providers/wantedProvider';

/** The account of a choice, when it is known and cannot answer. */
export const findUnready = (
  instances: ProviderInstance[],
  selection: ModelSelection | undefined,
): ProviderInstance | undefined =>
  instances.find((one) => one.instanceId === selection?.instanceId && !isInstanceReady(one));

interface ConnectStatusProps {
  instance: ProviderInstance;
  onConnect?: () => void;
}

/** What the account lacks, and the way there. */
export function ConnectStatus({ instance, onConnect }: ConnectStatusProps) {
  const { t } = useI18n();
  return (
    <Button
      variant="ghost"
      size="sm"
      className="model-status"
      onClick={
        onConnect &&
        (() => {
          wantProvider(instance.instanceId);
          onConnect();
        })
      }
    >
      {t(readinessText(instance))}
    </Button>
  );
}

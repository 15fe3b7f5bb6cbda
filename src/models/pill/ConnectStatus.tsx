/*
 * Finds the selected account when it is known but not ready, and shows its missing step as a
 * button. A selection whose account is not in the list gives undefined, so callers render no
 * button for it.
 */
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { isInstanceReady } from '../instances';
import { readinessText } from '../providers/readinessText';
import { requestProviderDialog } from '../providers/requestedProvider';

/** Returns the account of the selection if it exists but cannot answer. */
export const findUnreadyInstance = (
  instances: ProviderInstance[],
  selection: ModelSelection | undefined,
): ProviderInstance | undefined =>
  instances.find((one) => one.instanceId === selection?.instanceId && !isInstanceReady(one));

interface ConnectStatusProps {
  instance: ProviderInstance;
  /**
   * If it is absent, the button gets no click handler and serves as text only.
   */
  onConnect?: () => void;
}

/** Shows what the account still needs. A click opens its settings. */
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
          // The account is requested before onConnect runs, so the request is already in place
          // when the settings open.
          requestProviderDialog(instance.instanceId);
          onConnect();
        })
      }
    >
      {t(readinessText(instance))}
    </Button>
  );
}

import type { ComponentProps, ReactNode } from 'react';
import type { EngineConfig } from '../engine/records/providerTypes';
import { Spinner } from '../shell/kit/Spinner';
import { UnavailableState } from '../shell/kit/UnavailableState';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { AdvancedCard } from './AdvancedCard';

interface ConfigCardProps extends Omit<ComponentProps<typeof AdvancedCard>, 'children'> {
  /**
   * The name of the card in the data attribute of its error message, by which code outside the
   * client finds it.
   */
  topic: string;
  loadingText: string;
  children: (config: EngineConfig) => ReactNode;
}

/** A card that renders its content once the engine's configuration has loaded. */
export function ConfigCard({ topic, loadingText, children, ...card }: ConfigCardProps) {
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  const error = useStore(settingsStore, (state) => state.configError);
  return (
    <AdvancedCard {...card}>
      {config ? (
        children(config)
      ) : error ? (
        <div data-r19g-config-error={topic}>
          <UnavailableState description={error} onRetry={settingsStore.loadConfig} />
        </div>
      ) : (
        <Spinner label={loadingText} />
      )}
    </AdvancedCard>
  );
}

import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { Storefront } from '../createStorefront';

/** What can be taken from the Vault, and whether the engine can use it here. */
export function useVaultChoice(storefront: Storefront) {
  const { settingsStore } = useWorkspace();
  const hasBinding = useStore(settingsStore, ({ config }) => config?.supportsVaultBinding ?? false);
  const items = useStore(storefront, (state) => state.vaultItems);
  return { hasBinding, items, hasChooser: hasBinding && items.length > 0 };
}

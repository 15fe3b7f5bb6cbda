import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { VaultItem } from '../../setup/vaultRefs';
import type { Storefront } from '../createStorefront';

/** Returns the Vault items and whether the engine can use them in connections. */
export function useVaultChoice(storefront: Storefront) {
  const { settingsStore } = useWorkspace();
  const hasBinding = useStore(settingsStore, ({ config }) => config?.supportsVaultBinding ?? false);
  const items = useStore(storefront, (state) => state.vaultItems);
  return { hasBinding, items, hasChooser: hasBinding && items.length > 0 };
}

/** The `option` elements for a list of Vault items. */
export const VaultOptions = ({ items }: { items: readonly VaultItem[] }) =>
  items.map(({ id, label }) => (
    <option key={id} value={`vault:${id}`} label={label}>
      {label}
    </option>
  ));

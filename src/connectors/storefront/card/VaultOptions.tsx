import type { VaultItem } from '../../setup/vaultRefs';

/** The `option` elements for a list of Vault items. */
export const VaultOptions = ({ items }: { items: readonly VaultItem[] }) =>
  items.map(({ id, label }) => (
    <option key={id} value={`vault:${id}`} label={label}>
      {label}
    </option>
  ));

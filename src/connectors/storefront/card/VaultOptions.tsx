import type { VaultItem } from '../../setup/vaultRefs';

/** The entries of the Vault, to be picked by their names. */
export const VaultOptions = ({ items }: { items: readonly VaultItem[] }) =>
  items.map(({ id, label }) => (
    <option key={id} value={`vault:${id}`} label={label}>
      {label}
    </option>
  ));

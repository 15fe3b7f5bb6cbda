import type { ConnectorSpec } from '../../engine/connectors/types';
import { sha256Hex } from '../../engine/sha256Hex';
import { buildMintManifest } from '../setup/mintManifest';
import { patchCardState, type StorefrontContext } from './storefrontContext';

/**
 * Called on every keystroke in the domain field. Validates the domain and shows the host and the
 * manifest hash that result from it.
 */
export function changeCustomDomain(
  context: StorefrontContext,
  spec: ConnectorSpec,
  customDomain: string,
): void {
  const emptyResult = { computedHost: null, computedSha256: null };
  const patch = (changes: Parameters<typeof patchCardState>[2]) =>
    patchCardState(context, spec, changes);
  patch({ customDomain, domainError: null, status: 'not_connected', ...emptyResult });
  if (customDomain.trim() === '') return;
  const built = buildMintManifest(spec, customDomain);
  patch(
    built.ok
      ? { computedHost: built.host, computedSha256: sha256Hex(built.canonicalJson) }
      : { domainError: built.error },
  );
}

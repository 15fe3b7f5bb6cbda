import type { ConnectorSpec } from '../../engine/connectors/types';
import { sha256Hex } from '../../engine/sha256Hex';
import { buildMintManifest } from '../setup/mintManifest';
import { patchCardState, type StorefrontContext } from './storefrontContext';

/** Validates the domain on every keystroke and shows the resulting host and manifest hash. */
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

import type { ConnectorSpec } from '../../engine/connectors/types';
import { sha256Hex } from '../../engine/sha256Hex';
import { buildMintManifest } from '../setup/mintManifest';
import { patchCardState, type StorefrontDesk } from './storefrontDesk';

/** Shows with every letter whether the domain will do, and what will be signed for it. */
export function changeCustomDomain(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  customDomain: string,
): void {
  const nothingYet = { computedHost: null, computedSha256: null };
  const patch = (changes: Parameters<typeof patchCardState>[2]) =>
    patchCardState(desk, spec, changes);
  patch({ customDomain, domainError: null, status: 'not_connected', ...nothingYet });
  if (customDomain.trim() === '') return;
  const built = buildMintManifest(spec, customDomain);
  patch(
    built.ok
      ? { computedHost: built.host, computedSha256: sha256Hex(built.canonicalJson) }
      : { domainError: built.error },
  );
}

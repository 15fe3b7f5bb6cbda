import { sha256Hex } from '../../engine/sha256Hex';
import type { ConnectorSpec } from '../catalog/types';
import { buildMintManifest } from '../setup/mintManifest';
import { cardOf, patchCardState, type StorefrontDesk } from './storefrontDesk';

/** Shows with every letter whether the domain will do, and what will be signed for it. */
export async function changeCustomDomain(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  customDomain: string,
): Promise<void> {
  const nothingYet = { computedHost: null, computedSha256: null };
  const patch = (changes: Parameters<typeof patchCardState>[2]) =>
    patchCardState(desk, spec, changes);
  patch({ customDomain, domainError: null, status: 'not_connected', ...nothingYet });
  if (customDomain.trim() === '') return;
  const built = buildMintManifest(spec, customDomain);
  if (!built.ok) return patch({ domainError: built.error });
  // Without a secure connection the page cannot compute it; "Connect" then says so.
  const computedSha256 = await sha256Hex(built.canonicalJson).catch(() => null);
  if (cardOf(desk, spec).customDomain !== customDomain) return;
  patch({ computedHost: built.host, computedSha256 });
}

import type { ConnectorMintManifest, ConnectorSpec } from '../../engine/connectors/types';
import { validatePublicHttpsDomain } from './domains';
import { fail, type ValidationResult } from './validationResult';

export const MINT_ENV_NAME_RE = /^TOLVA_CM_[A-Z0-9_]{1,55}$/;

/**
 * Builds the manifest of a service for this host, as an object and as text. The text is written
 * to a file and its hash is checked, so it must be exact.
 */
export function buildMintManifest(
  { id, mint }: ConnectorSpec,
  customDomain = '',
): ValidationResult<{ host: string; manifest: ConnectorMintManifest; canonicalJson: string }> {
  if (!mint) return fail(`Коннектор ${id} не является шаблоном Connector Mint.`);
  const { authType, envName, manifestTemplate: template, rawManifestJson } = mint;
  if (authType !== 'none' && !MINT_ENV_NAME_RE.test(envName)) {
    return fail(`Некорректное имя переменной окружения ${envName} (требуется TOLVA_CM_*).`);
  }
  const domain = mint.customDomain
    ? validatePublicHttpsDomain(customDomain, mint.customDomain)
    : validatePublicHttpsDomain(mint.defaultHost);
  if (!domain.ok) return domain;
  const { host } = domain;
  const basePath = mint.basePath.replace(/^(?=[^/])/, '/');
  // The fields keep the order of the template, because the text is hashed.
  const manifest: ConnectorMintManifest = {
    ...template,
    baseUrl: `https://${host}${basePath}`,
    allowedHosts: [host],
    auth: { ...template.auth },
    endpoints: template.endpoints.map((one) => ({ ...one, method: 'GET', access: 'read' })),
  };
  const isStoredText = rawManifestJson && !mint.customDomain && host === mint.defaultHost;
  const canonicalJson = isStoredText ? rawManifestJson : `${JSON.stringify(manifest, null, 2)}\n`;
  return { ok: true, host, manifest, canonicalJson };
}

import type { ConnectorMintManifest, ConnectorSpec } from '../../engine/connectors/types';
import { validatePublicHttpsDomain } from './domains';
import { type Outcome, refuse } from './outcome';

export const MINT_ENV_NAME_RE = /^TOLVA_CM_[A-Z0-9_]{1,55}$/;

/** The manifest for the host in use, and the exact text that is written, hashed and run. */
export function buildMintManifest(
  { id, mint }: ConnectorSpec,
  customDomain = '',
): Outcome<{ host: string; manifest: ConnectorMintManifest; canonicalJson: string }> {
  if (!mint) return refuse(`Коннектор ${id} не является шаблоном Connector Mint.`);
  const { authType, envName, manifestTemplate: template, rawManifestJson } = mint;
  if (authType !== 'none' && !MINT_ENV_NAME_RE.test(envName)) {
    return refuse(`Некорректное имя переменной окружения ${envName} (требуется TOLVA_CM_*).`);
  }
  const domain = mint.customDomain
    ? validatePublicHttpsDomain(customDomain, mint.customDomain)
    : validatePublicHttpsDomain(mint.defaultHost);
  if (!domain.ok) return domain;
  const { host } = domain;
  const basePath = mint.basePath.replace(/^(?=[^/])/, '/');
  // The members keep the template's order: the text is hashed.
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

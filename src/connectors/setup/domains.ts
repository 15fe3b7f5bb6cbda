/*
 * Turns what a user types for their own service instance into a bare, normalized host name. The
 * checks run from the raw text to the parsed URL and then to the host, and the first failure
 * decides the message. Callers can also demand a domain suffix.
 */
import { isLocalOrPrivateHost, normalizeHostName } from '../../engine/connectors/localHosts';
import { connectorMessages } from '../catalog/messages';
import { fail, type ValidationResult } from './validationResult';

/**
 * Needs at least two labels of 1 to 63 lower-case letters, digits or inner hyphens.
 * "shop.example.com" passes; "intranet" and "-a.example.com" fail.
 */
const isFullyQualified = (host: string) => {
  const labels = host.split('.');
  return (
    labels.length >= 2 &&
    labels.every((label) => /^[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/.test(label))
  );
};

/** Validates the host name of the user's own instance of a service. */
export function validatePublicHttpsDomain(
  text: string,
  { requiredSuffix }: { requiredSuffix?: string } = {},
): ValidationResult<{ host: string }> {
  const input = text.trim();
  if (input === '') return fail(connectorMessages.enterDomain);
  if (/^http:\/\//i.test(input)) return fail(connectorMessages.noHttp);
  if (/[@\s]/.test(input)) return fail(connectorMessages.noSpacesOrLogin);

  const address = /^https:\/\//i.test(input) ? input : `https://${input}`;
  if (!URL.canParse(address)) return fail(connectorMessages.domainFormat);
  const { port, pathname, search, hash, hostname } = new URL(address);
  if (port !== '') return fail(connectorMessages.noPort);
  if (pathname !== '/' || search !== '' || hash !== '') return fail(connectorMessages.noPath);

  const host = normalizeHostName(hostname);
  if (isLocalOrPrivateHost(host)) return fail(connectorMessages.privateHost);
  if (!isFullyQualified(host)) return fail(connectorMessages.fullDomain);

  const suffix = requiredSuffix?.toLowerCase();
  // The suffix starts with a dot, as in ".zendesk.com". This rejects the domain itself and
  // "evil-zendesk.com".
  if (suffix && !host.endsWith(suffix)) {
    return fail(`Домен должен быть поддоменом ${suffix} (например, your-company${suffix}).`);
  }
  return { ok: true, host };
}

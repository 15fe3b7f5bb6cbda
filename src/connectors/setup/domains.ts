import { isLocalOrPrivateHost, normalizeHostName } from '../../engine/connectors/localHosts';
import { connectorMessages } from '../catalog/messages';
import { type Outcome, refuse } from './outcome';

const isFullName = (host: string) => {
  const labels = host.split('.');
  return (
    labels.length >= 2 &&
    labels.every((label) => /^[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/.test(label))
  );
};

/** The host of the user's own instance of a service, as typed. */
export function validatePublicHttpsDomain(
  text: string,
  { requiredSuffix }: { requiredSuffix?: string } = {},
): Outcome<{ host: string }> {
  const typed = text.trim();
  if (typed === '') return refuse(connectorMessages.enterDomain);
  if (/^http:\/\//i.test(typed)) return refuse(connectorMessages.noHttp);
  if (/[@\s]/.test(typed)) return refuse(connectorMessages.noSpacesOrLogin);

  const address = /^https:\/\//i.test(typed) ? typed : `https://${typed}`;
  if (!URL.canParse(address)) return refuse(connectorMessages.domainFormat);
  const { port, pathname, search, hash, hostname } = new URL(address);
  if (port !== '') return refuse(connectorMessages.noPort);
  if (pathname !== '/' || search !== '' || hash !== '') return refuse(connectorMessages.noPath);

  const host = normalizeHostName(hostname);
  if (isLocalOrPrivateHost(host)) return refuse(connectorMessages.privateHost);
  if (!isFullName(host)) return refuse(connectorMessages.fullDomain);

  const suffix = requiredSuffix?.toLowerCase();
  // With its leading dot, so that the bare domain and "evil-zendesk.com" do not fit.
  if (suffix && !host.endsWith(suffix)) {
    return refuse(`Домен должен быть поддоменом ${suffix} (например, your-company${suffix}).`);
  }
  return { ok: true, host };
}

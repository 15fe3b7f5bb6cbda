import { craftAnythingPage } from '../catalog/addresses';

const trustedConsoleHosts = [
  'console.cloud.google.com',
  'api.slack.com',
  'developers.hubspot.com',
  'entra.microsoft.com',
];

/** Parses a link. Returns null unless it is an HTTPS URL without credentials and port. */
function parsePlainHttpsUrl(link: string | undefined): URL | null {
  if (!link || !URL.canParse(link)) return null;
  const url = new URL(link);
  const isPlain = url.protocol === 'https:' && !url.username && !url.password && !url.port;
  return isPlain ? url : null;
}

/**
 * Returns the link to the page where users create their OAuth app, or null if its host is not
 * trusted.
 */
export function setupConsoleUrl(link: string | undefined): string | null {
  const url = parsePlainHttpsUrl(link);
  return url && trustedConsoleHosts.includes(url.hostname) ? url.href : null;
}

export function trustedInstallDocsUrl(link: string | undefined): string | null {
  const url = parsePlainHttpsUrl(link);
  const isProjectPage = craftAnythingPage !== '' && url?.href.startsWith(craftAnythingPage);
  return url && isProjectPage ? url.href : null;
}

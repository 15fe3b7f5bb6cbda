import { craftAnythingPage } from '../catalog/addresses';

const consoles = [
  'console.cloud.google.com',
  'api.slack.com',
  'developers.hubspot.com',
  'entra.microsoft.com',
];

/** An HTTPS address without a login or port of its own. */
function plainHttps(link: string | undefined): URL | null {
  if (!link || !URL.canParse(link)) return null;
  const url = new URL(link);
  const isPlain = url.protocol === 'https:' && !url.username && !url.password && !url.port;
  return isPlain ? url : null;
}

/** Where people create the OAuth app. A link to any other place is not shown. */
export function setupConsoleUrl(link: string | undefined): string | null {
  const url = plainHttps(link);
  return url && consoles.includes(url.hostname) ? url.href : null;
}

export function trustedInstallDocsUrl(link: string | undefined): string | null {
  const url = plainHttps(link);
  const isOwn = craftAnythingPage !== '' && url?.href.startsWith(craftAnythingPage);
  return url && isOwn ? url.href : null;
}

interface PageLocation {
  protocol: string;
  hostname: string;
  port: string;
  origin: string;
}

const loopbackHost = /^(localhost|127(\.\d+){3}|\[::1\])$/;

/**
 * Returns the origin from which sandbox pages are loaded. On the engine's own computer, it is a
 * separate host name on the same port. Everywhere else, and in the phone app, it is the client's
 * own origin. That is safe too, because the `sandbox` attribute of the iframe gives its pages an
 * opaque origin.
 */
export function findSandboxOrigin(
  page: PageLocation,
  configuredOrigin: string | undefined,
): string {
  if (configuredOrigin) return configuredOrigin.replace(/\/+$/, '');
  if (page.protocol !== 'http:' || !loopbackHost.test(page.hostname)) return page.origin;
  return `http://sandbox.localhost${page.port && `:${page.port}`}`;
}

/** The origin of the sandbox pages and their libraries. */
export const SANDBOX_ORIGIN = findSandboxOrigin(
  window.location,
  import.meta.env.VITE_SANDBOX_ORIGIN as string | undefined,
);

/**
 * Returns the URL of a sandbox page. The URL contains the client's origin, so that the page can
 * reject messages from other origins.
 */
export function createSandboxPageUrl(
  page: 'canvas.v2.html' | 'canvas.v3.html',
  clientOrigin = window.location.origin,
): string {
  const url = `${SANDBOX_ORIGIN}/${page}`;
  const isBareOrigin = /^https?:\/\/[^/]+$/.test(clientOrigin);
  return isBareOrigin ? `${url}?origin=${encodeURIComponent(clientOrigin)}` : url;
}

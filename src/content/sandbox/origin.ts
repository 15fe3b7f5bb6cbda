interface Place {
  protocol: string;
  hostname: string;
  port: string;
  origin: string;
}

const loopbackHost = /^(localhost|127(\.\d+){3}|\[::1\])$/;

/**
 * On its own machine the engine serves the sandbox under a name of its own, on the same port. Anywhere
 * else, and in the phone app, it shares the name of the client: its pages have no origin all the same.
 */
export function findSandboxOrigin(place: Place, setting: string | undefined): string {
  if (setting) return setting.replace(/\/+$/, '');
  if (place.protocol !== 'http:' || !loopbackHost.test(place.hostname)) return place.origin;
  return `http://sandbox.localhost${place.port && `:${place.port}`}`;
}

/** Where apps run, and where their libraries lie. */
export const SANDBOX_ORIGIN = findSandboxOrigin(
  window.location,
  import.meta.env.VITE_SANDBOX_ORIGIN as string | undefined,
);

/** The address of a sandbox page, which learns from it whom it may listen to. */
export function sandboxPageAddress(
  page: 'canvas.v2.html' | 'canvas.v3.html',
  clientOrigin = window.location.origin,
): string {
  const address = `${SANDBOX_ORIGIN}/${page}`;
  const isBareOrigin = /^https?:\/\/[^/]+$/.test(clientOrigin);
  return isBareOrigin ? `${address}?origin=${encodeURIComponent(clientOrigin)}` : address;
}

interface Place {
  protocol: string;
  hostname: string;
  port: string;
  origin: string;
}

const loopbackHost = /^(localhost|127(\.\d+){3}|\[::1\])$/;

/** On this machine the local engine serves the sandbox under a name of its own, on the same port. */
export function findSandboxOrigin(place: Place, setting: string | undefined): string {
  if (setting) return setting.replace(/\/+$/, '');
  if (!loopbackHost.test(place.hostname)) return '';
  return `${place.protocol}//sandbox.localhost${place.port && `:${place.port}`}`;
}

/** Where apps run, apart from the client's origin. Empty where this build knows no such place. */
export const SANDBOX_ORIGIN = findSandboxOrigin(
  window.location,
  import.meta.env.VITE_SANDBOX_ORIGIN as string | undefined,
);

/** Whether only this computer reaches the sandbox, and so every page published there. */
export const isSandboxLocal = /^https?:\/\/sandbox\.localhost(:|$)/.test(SANDBOX_ORIGIN);

/** The address of a sandbox page, which learns from it whom it may listen to. */
export function sandboxPageAddress(
  page: 'canvas.v2.html' | 'canvas.v3.html',
  clientOrigin = window.location.origin,
): string {
  const address = `${SANDBOX_ORIGIN}/${page}`;
  const isBareOrigin = /^https?:\/\/[^/]+$/.test(clientOrigin);
  return isBareOrigin ? `${address}?origin=${encodeURIComponent(clientOrigin)}` : address;
}

let bearerToken: string | null = null;

/** Sets the token, which is kept only in memory. An invalid value removes it. */
export function setBearerToken(token: unknown): void {
  const isToken = typeof token === 'string' && /^[A-Za-z0-9._~+/=-]{16,4096}$/.test(token);
  bearerToken = isToken ? token : null;
}

type Input = Parameters<typeof fetch>[0];

/** Adds the token to requests to the page's own engine that have no `Authorization` header. */
export function withBearerToken(
  input: Input,
  init: RequestInit | undefined,
  { origin, href }: Pick<Location, 'origin' | 'href'>,
): RequestInit | undefined {
  const requestUrl = input instanceof Request ? input.url : String(input);
  if (!bearerToken || !URL.canParse(requestUrl, href)) return init;
  const url = new URL(requestUrl, href);
  if (url.origin !== origin || !url.pathname.startsWith('/api/')) return init;
  const headers = new Headers(
    init?.headers ?? (input instanceof Request ? input.headers : undefined),
  );
  if (headers.has('authorization')) return init;
  headers.set('authorization', `Bearer ${bearerToken}`);
  return { ...init, headers };
}

/** Patches `fetch`, so that all requests to the engine contain the token. */
export function installBearerToken(page: Window & { __tma73Bearer?: boolean }): void {
  if (page.__tma73Bearer) return;
  page.__tma73Bearer = true;
  const originalFetch = page.fetch.bind(page);
  page.fetch = (input, init) => originalFetch(input, withBearerToken(input, init, page.location));
}

let bearer: string | null = null;

/** Kept in memory alone. What is no token takes the one from before away. */
export function setBearer(token: unknown): void {
  const isToken = typeof token === 'string' && /^[A-Za-z0-9._~+/=-]{16,4096}$/.test(token);
  bearer = isToken ? token : null;
}

type Input = Parameters<typeof fetch>[0];

/** Adds the token to calls of the page's own engine that bring no authorization along. */
export function withBearer(
  input: Input,
  init: RequestInit | undefined,
  { origin, href }: Pick<Location, 'origin' | 'href'>,
): RequestInit | undefined {
  const address = input instanceof Request ? input.url : String(input);
  if (!bearer || !URL.canParse(address, href)) return init;
  const url = new URL(address, href);
  if (url.origin !== origin || !url.pathname.startsWith('/api/')) return init;
  const headers = new Headers(
    init?.headers ?? (input instanceof Request ? input.headers : undefined),
  );
  if (headers.has('authorization')) return init;
  headers.set('authorization', `Bearer ${bearer}`);
  return { ...init, headers };
}

/** Lets the whole client, unchanged, speak with an engine that signs in by token. */
export function installBearer(page: Window & { __tma73Bearer?: boolean }): void {
  if (page.__tma73Bearer) return;
  page.__tma73Bearer = true;
  const send = page.fetch.bind(page);
  page.fetch = (input, init) => send(input, withBearer(input, init, page.location));
}

/** The id under which the engine holds an action of a bot until the user has decided on it. */
export const isC9IntentId = (value: unknown): value is string =>
  typeof value === 'string' && /^cmi_[0-9a-f]{32}$/.test(value);

export const C9_LINK_RE =
  /(?:[?#&]c9=|tolva:\/\/c9\/|\/c9\/approve\/)(cmi_[0-9a-f]{32})(?=$|[&#/?])/;

export const c9IntentFromPath = (text: string): string | null => C9_LINK_RE.exec(text)?.[1] ?? null;

const appAddress = /^tolva:\/\/c9\//i;

/** The action that a link asks to confirm; a link to another site never does. */
export function c9IntentFromLink(href: string, base: string): string | null {
  if (appAddress.test(href)) return c9IntentFromPath(href.replace(appAddress, 'tolva://c9/'));
  if (!href || !URL.canParse(href, base)) return null;
  const { origin, pathname, search, hash } = new URL(href, base);
  if (origin !== new URL(base).origin) return null;
  return c9IntentFromPath(pathname + search + hash);
}

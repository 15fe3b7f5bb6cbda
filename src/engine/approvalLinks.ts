/** A C9 intent is a bot action that the engine holds until the user approves or rejects it. */
export const isC9IntentId = (value: unknown): value is string =>
  typeof value === 'string' && /^cmi_[0-9a-f]{32}$/.test(value);

export const C9_LINK_RE =
  /(?:[?#&]c9=|tolva:\/\/c9\/|\/c9\/approve\/)(cmi_[0-9a-f]{32})(?=$|[&#/?])/;

export const c9IntentFromPath = (text: string): string | null => C9_LINK_RE.exec(text)?.[1] ?? null;

const appLinkStart = /^tolva:\/\/c9\//i;

/**
 * Returns the id of the action that an approval link asks about. Links to other origins return
 * null.
 */
export function c9IntentFromLink(href: string, base: string): string | null {
  if (appLinkStart.test(href)) return c9IntentFromPath(href.replace(appLinkStart, 'tolva://c9/'));
  if (!href || !URL.canParse(href, base)) return null;
  const { origin, pathname, search, hash } = new URL(href, base);
  if (origin !== new URL(base).origin) return null;
  return c9IntentFromPath(pathname + search + hash);
}

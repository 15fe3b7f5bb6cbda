import type { NativeAnswer } from '../native';

const WITHOUT_BODY = [204, 205, 304];
/** They tell of the bytes on the line, which the phone has unpacked already. */
const OF_THE_LINE = ['content-encoding', 'content-length', 'transfer-encoding', 'set-cookie'];

/** The answer as the page's own HTTP function would give it. */
export function toResponse({ status, headers, body }: NativeAnswer): Response {
  const shown = Object.entries(headers).filter(([name]) => !OF_THE_LINE.includes(name));
  const isKnown = status >= 200 && status <= 599;
  return new Response(WITHOUT_BODY.includes(status) ? null : body, {
    status: isKnown ? status : 502,
    headers: shown,
  });
}

/** An object in any case; what is no JSON throws. */
export function jsonOf({ body }: Pick<NativeAnswer, 'body'>): Record<string, unknown> {
  const value: unknown = JSON.parse(new TextDecoder().decode(body) || '{}');
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
}

/** Whether something else than the chosen server has answered, or wants to. */
export function isForbiddenRedirect(status: number, url: string | null, origin: string): boolean {
  if (status >= 300 && status <= 399 && status !== 304) return true;
  return Boolean(url) && (!URL.canParse(url ?? '') || new URL(url ?? '').origin !== origin);
}

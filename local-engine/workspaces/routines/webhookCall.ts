import { ApiError } from '../../base/http/apiError';
import { asFields } from '../../base/http/input';
import { parseJson } from '../../base/parseJson';

export interface WebhookCall {
  /**
   * The event type as the sender names it. GitHub also names an action, which gives a second type
   * such as `issues.opened`.
   */
  types: string[];
  /** The same for each attempt to deliver the event. */
  deliveryId?: string | undefined;
  text: string;
  isJson: boolean;
}

const MAX_NAME_LENGTH = 200;

function decodeBody(body: Buffer, contentType: string): string {
  let text: string;
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(body);
  } catch {
    throw new ApiError(415, 'not_a_text', 'A webhook takes JSON or text.');
  }
  // Some services send their JSON in the `payload` field of a form.
  const isForm = contentType.startsWith('application/x-www-form-urlencoded');
  return (isForm && new URLSearchParams(text).get('payload')) || text;
}

export function parseWebhookCall(
  body: Buffer,
  header: (name: string) => string | undefined,
): WebhookCall {
  const text = decodeBody(body, header('content-type') ?? '');
  const json = parseJson(text);
  const fields = asFields(json);
  const candidates = [header('x-github-event'), header('x-event-type'), fields.type, fields.event];
  const type = candidates.find((name) => typeof name === 'string' && name !== '');
  const hasAction = type === header('x-github-event') && typeof fields.action === 'string';
  const deliveryId = header('x-github-delivery') ?? header('idempotency-key');
  return {
    types: [type, hasAction && `${type}.${fields.action}`].flatMap((name) =>
      typeof name === 'string' ? name.slice(0, MAX_NAME_LENGTH) : [],
    ),
    deliveryId: deliveryId?.slice(0, MAX_NAME_LENGTH),
    text,
    isJson: json !== undefined,
  };
}

/** Compares part by part: a regular expression with many wildcards could take hours. */
function matchesPattern(pattern: string, type: string): boolean {
  const [start = '', ...parts] = pattern.split('*');
  const end = parts.pop();
  if (end === undefined) return type === pattern;
  if (!type.startsWith(start)) return false;
  let at = start.length;
  for (const part of parts) {
    const found = type.indexOf(part, at);
    if (found < 0) return false;
    at = found + part.length;
  }
  return type.length - end.length >= at && type.endsWith(end);
}

/**
 * In a pattern, `*` matches any part of a type. A webhook without event types accepts every call.
 */
export const matchesEventTypes = (
  eventTypes: string[],
  { types }: Pick<WebhookCall, 'types'>,
): boolean =>
  eventTypes.length === 0 ||
  eventTypes.some(
    (pattern) => pattern === '*' || types.some((type) => matchesPattern(pattern, type)),
  );

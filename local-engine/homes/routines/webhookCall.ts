import { asFields } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';

/** What another program has sent to a webhook. */
export interface WebhookCall {
  /** As what the sender names it; some name it more closely as well. */
  types: string[];
  /** The same for each attempt to deliver it. */
  deliveryId?: string | undefined;
  text: string;
  isJson: boolean;
}

const LONGEST_NAME = 200;

function readText(body: Buffer, contentType: string): string {
  let text: string;
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(body);
  } catch {
    throw new Refusal(415, 'not_a_text', 'A webhook takes JSON or text.');
  }
  // Some services pack their JSON into the field of a form.
  const isForm = contentType.startsWith('application/x-www-form-urlencoded');
  return (isForm && new URLSearchParams(text).get('payload')) || text;
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function readWebhookCall(
  body: Buffer,
  header: (name: string) => string | undefined,
): WebhookCall {
  const text = readText(body, header('content-type') ?? '');
  const json = readJson(text);
  const fields = asFields(json);
  const named = [header('x-github-event'), header('x-event-type'), fields.type, fields.event];
  const type = named.find((name) => typeof name === 'string' && name !== '');
  const isCloser = type === header('x-github-event') && typeof fields.action === 'string';
  const deliveryId = header('x-github-delivery') ?? header('idempotency-key');
  return {
    types: [type, isCloser && `${type}.${fields.action}`].flatMap((name) =>
      typeof name === 'string' ? name.slice(0, LONGEST_NAME) : [],
    ),
    deliveryId: deliveryId?.slice(0, LONGEST_NAME),
    text,
    isJson: json !== undefined,
  };
}

/** Compares piece by piece: an expression with many stars could take hours. */
function fits(pattern: string, type: string): boolean {
  const [start = '', ...pieces] = pattern.split('*');
  const end = pieces.pop();
  if (end === undefined) return type === pattern;
  if (!type.startsWith(start)) return false;
  let at = start.length;
  for (const piece of pieces) {
    const found = type.indexOf(piece, at);
    if (found < 0) return false;
    at = found + piece.length;
  }
  return type.length - end.length >= at && type.endsWith(end);
}

/** Whether a webhook for these event types wants the call; `*` stands for any part of a type. */
export const isWanted = (eventTypes: string[], { types }: Pick<WebhookCall, 'types'>): boolean =>
  eventTypes.length === 0 ||
  eventTypes.some((pattern) => pattern === '*' || types.some((type) => fits(pattern, type)));

import { jsonInit } from '../../engine/callApi';
import { engineFetch } from '../../engine/client/engineFetch';
import { newUuid } from '../../engine/newUuid';
import {
  asNumber,
  asRecord,
  asSentText,
  collect,
  isNumber,
  isRecord,
  nonEmptyText,
  parseJson,
  parseRecord,
} from '../../engine/records/coerce';
import { createEventParser, type StreamEvent } from '../../engine/stream/eventParser';

/** A card in an answer. A click on one of its buttons sends the label as the next message. */
export interface DemoCard {
  title: string;
  buttons: string[];
}

export type DemoEvent =
  | { type: 'status'; phase: string }
  | { type: 'delta'; text: string }
  | { type: 'card'; card: DemoCard }
  | { type: 'done'; left: number; maxMessages: number | null }
  | { type: 'error'; code: string };

const UNAVAILABLE = 'ERR_UPSTREAM_UNAVAILABLE';

function parseEvent({ event, data }: StreamEvent): DemoEvent | null {
  // The data lines of an event are parts of one JSON text, which can be split anywhere.
  const json = data
    .split('\n')
    .map((line) => line.trim())
    .join('');
  const body = json ? parseJson(json) : {};
  if (!isRecord(body)) return null;
  switch (event) {
    case 'status':
      return { type: event, phase: asSentText(body.phase) };
    case 'delta':
      return { type: event, text: asSentText(body.text) };
    case 'card': {
      const buttons = collect(body.buttons, (button) => nonEmptyText(asRecord(button).label));
      return { type: event, card: { title: asSentText(body.title), buttons } };
    }
    case 'done': {
      const maxMessages = isNumber(body.max_turns) ? body.max_turns : null;
      return { type: event, left: Math.max(0, asNumber(body.turns_left)), maxMessages };
    }
    case 'error':
      return { type: event, code: nonEmptyText(body.code) ?? UNAVAILABLE };
    default:
      return null;
  }
}

async function readErrorCode(response: Response): Promise<string> {
  const { code } = parseRecord(await response.text().catch(() => ''));
  const defaultCode = response.status === 429 ? 'ERR_DEMO_TURNS_EXCEEDED' : UNAVAILABLE;
  return nonEmptyText(code) ?? defaultCode;
}

export interface DemoQuestion {
  demoId: string;
  /** Stays the same when the message is sent again, so that the engine does not answer it twice. */
  requestId: string;
  message: string;
}

export const newDemoRequestId = (): string => `dreq_${newUuid()}`;

/**
 * Sends a message of a demo and reports the events of the answer. Never rejects, because errors
 * are reported as events. Resolves to false if it is unknown whether the message has arrived.
 */
export async function streamDemoTurn(
  { demoId, requestId, message }: DemoQuestion,
  onEvent: (event: DemoEvent) => void,
  signal: AbortSignal,
): Promise<boolean> {
  const parse = createEventParser();
  const read = (text: string) => {
    for (const block of parse(text)) {
      const event = parseEvent(block);
      if (event) onEvent(event);
    }
  };
  try {
    const response = await engineFetch('/api/demo/turn', {
      ...jsonInit('POST', { demo_session_id: demoId, request_id: requestId, message }),
      headers: { accept: 'text/event-stream' },
      signal,
    });
    if (!response.ok || !response.body) {
      onEvent({ type: 'error', code: await readErrorCode(response) });
      return response.status < 500;
    }
    const reader = response.body.getReader();
    const decoder = new TextDecoder();
    for (;;) {
      const { done, value } = await reader.read();
      if (done) break;
      read(decoder.decode(value, { stream: true }));
    }
    // The blank line after the last event may be missing.
    read(`${decoder.decode()}\n\n`);
    return true;
  } catch {
    onEvent({ type: 'error', code: UNAVAILABLE });
    return false;
  }
}

/*
 * Validates what an app asks of the canvas: reporting a picked element, or reading and writing its
 * state. The sender and the nonce are checked first, and the type then selects one of two parsers.
 * A state request with a usable ID but bad content becomes a refusal carrying that ID, so it can
 * be answered, while everything else unusable becomes null.
 */
import { byteLength } from '../../engine/byteLength';
import { collapseWhitespace } from '../../engine/collapseWhitespace';
import { MAX_APP_STATE_BYTES } from '../../engine/sandbox/maxAppState';
import type { PickedElement } from './pickedElement';
import { type FrameIdentity, parseFrameData, type SandboxData } from './protocol';
import { isStateOperation, type StateRequest } from './stateStore';
import { toJson } from './toJson';

export type SandboxRequest =
  | { type: 'picked'; picked: PickedElement }
  | { type: 'refused'; reqId: string; error: 'bad-op' | 'bad-key' | 'not-json' | 'quota' }
  | ({ type: 'state'; reqId: string } & StateRequest);

const toText = (value: unknown): string => String(value ?? '');

/** Truncates a text to a maximum number of bytes in UTF-8. */
function truncateToBytes(text: string, limit: number): string {
  if (byteLength(text) <= limit) return text;
  let fittingLength = 0;
  // Every UTF-16 unit takes at least one byte, so `limit + 1` units never fit. The search keeps
  // `fittingLength` within the limit and `excessLength` beyond it until they are neighbours: 3000
  // letters of two bytes with a limit of 4096 end at 2048.
  let excessLength = Math.min(text.length, limit + 1);
  while (excessLength - fittingLength > 1) {
    const middle = (fittingLength + excessLength) >> 1;
    if (byteLength(text.slice(0, middle)) <= limit) fittingLength = middle;
    else excessLength = middle;
  }
  return text.slice(0, fittingLength);
}

function parsePickedElement(data: SandboxData): SandboxRequest | null {
  const tag = toText(data.tag)
    .toLowerCase()
    .replace(/[^a-z0-9-]/g, '')
    .slice(0, 32);
  const selector = collapseWhitespace(toText(data.selector)).slice(0, 300);
  // Checked after cleaning, so a tag made only of forbidden characters counts as missing.
  if (!tag || !selector) return null;
  const text = collapseWhitespace(toText(data.text)).slice(0, 280);
  const outerHtml = truncateToBytes(toText(data.outerHtml), 4096);
  return { type: 'picked', picked: { selector, tag, text, outerHtml } };
}

function parseStateRequest(data: SandboxData): SandboxRequest | null {
  const reqId = typeof data.reqId === 'string' ? data.reqId.slice(0, 64) : '';
  // Without an ID no refusal could be matched to its request.
  if (!reqId) return null;
  const { op } = data;
  if (!isStateOperation(op)) return { type: 'refused', reqId, error: 'bad-op' };
  const key = typeof data.key === 'string' ? data.key : null;
  const needsKey = op === 'get' || op === 'set';
  // Listing the keys needs none, so a key is required for get and set alone.
  if (needsKey && (!key || key.length > 128)) return { type: 'refused', reqId, error: 'bad-key' };
  // A set without a value goes on with null, which stands for removing the key.
  if (op !== 'set' || data.value === undefined)
    return { type: 'state', reqId, op, key, value: null };
  const value = toJson(data.value);
  if (value === null) return { type: 'refused', reqId, error: 'not-json' };
  // Measured on the JSON, so the quotes around a text count as well.
  if (byteLength(value) > MAX_APP_STATE_BYTES) return { type: 'refused', reqId, error: 'quota' };
  return { type: 'state', reqId, op, key, value };
}

/**
 * Validates a request of an app to the canvas. Returns null if the message is not such a request.
 */
export function validateSandboxRequest(
  event: Pick<MessageEvent, 'source' | 'origin' | 'data'>,
  frame: FrameIdentity,
): SandboxRequest | null {
  const data = parseFrameData(event, frame);
  // If the message was rejected, `data` is null and its nonce undefined, which never equals the
  // text of the frame, so this one test covers both cases.
  if (data?.nonce !== frame.nonce) return null;
  if (data.type === 'tolva-canvas:picked') return parsePickedElement(data);
  if (data.type === 'tolva-canvas:state-req') return parseStateRequest(data);
  return null;
}

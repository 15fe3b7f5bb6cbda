/*
 * Turns raw window messages into typed messages of one sandbox frame, or into null when they must
 * be ignored. Each event first passes `parseFrameData`, which checks source, origin and basic
 * shape and also serves the requests validated elsewhere. Ready messages and export replies are
 * then handled before the nonce is compared, the remaining types after it. No state is kept here:
 * the caller supplies the identity of the frame and the IDs of the exports it is waiting for.
 */
import { byteLength } from '../../engine/byteLength';
import { collapseWhitespace } from '../../engine/collapseWhitespace';
import { type CanvasChoice, normalizeCanvasAction, normalizeCanvasContext } from './canvasAction';
import { SANDBOX_ORIGIN } from './sandboxOrigin';

export type SandboxMessage =
  | { type: 'tolva-canvas:ready'; caps: string[] }
  | { type: 'tolva-canvas:height'; height: number }
  | { type: 'tolva-canvas:error'; message: string; line: number | null }
  | ({ type: 'tolva-canvas:action' } & CanvasChoice)
  | { type: 'tolva-canvas:context'; context: string }
  | ExportReply;

export type ExportReply =
  | { type: 'tolva-canvas:png'; reqId: string; dataUrl: string }
  | { type: 'tolva-canvas:snapshot-html'; reqId: string; html: string }
  | { type: 'tolva-canvas:export-error'; reqId: string; message: string };

/** The properties by which messages of a sandbox frame are recognized. */
export interface FrameIdentity {
  /**
   * May be null or undefined while there is no frame window; no message matches then.
   */
  window: Window | null | undefined;
  nonce: string;
}

/**
 * Only `type` has been checked. Every other field is still unknown and has to be tested or
 * converted before use.
 */
export type SandboxData = Record<string, unknown> & { type: string };

type WindowMessage = Pick<MessageEvent, 'source' | 'origin' | 'data'>;

/**
 * Converts other types too, so the number 5 becomes "5", unlike the next helper, which drops
 * whatever is not a text.
 */
const toText = (value: unknown): string =>
  value === undefined || value === null ? '' : String(value);

const toStringOrEmpty = (value: unknown): string => (typeof value === 'string' ? value : '');

/** Returns the data of a message, or null if it does not come from this frame. */
export function parseFrameData(
  { source, origin, data }: WindowMessage,
  frame: FrameIdentity,
): SandboxData | null {
  // Sandboxed pages have an opaque origin, which is reported as the text "null".
  const isFromFrame = source !== null && source === frame.window;
  if (!isFromFrame || (origin !== SANDBOX_ORIGIN && origin !== 'null')) return null;
  // `typeof null` is "object", hence the separate comparison before `type` is read.
  const isRecord = typeof data === 'object' && data !== null && typeof data.type === 'string';
  return isRecord ? data : null;
}

function parseExportReply(
  data: SandboxData,
  pendingIds: Pick<Set<string>, 'has'>,
): ExportReply | null {
  // A reply may carry its request ID in the nonce field instead.
  const reqId = toStringOrEmpty(data.reqId) || toStringOrEmpty(data.nonce);
  // The ID is only looked up, not removed, so a repeated reply is accepted for as long as the
  // caller leaves the ID in the set.
  if (!pendingIds.has(reqId)) return null;
  const failure = toStringOrEmpty(data.error) || toStringOrEmpty(data.message);
  const isPngReply = data.type === 'tolva-canvas:png';
  // An error text turns a PNG reply into a failure only if the reply has no `dataUrl` at all. With
  // one present, the picture is judged by itself.
  if (
    data.type === 'tolva-canvas:export-error' ||
    (isPngReply && failure && !('dataUrl' in data))
  ) {
    const message = collapseWhitespace(failure || 'export failed').slice(0, 300);
    return { type: 'tolva-canvas:export-error', reqId, message };
  }
  if (isPngReply) {
    const dataUrl = toText(data.dataUrl);
    // The length is tested first, so the pattern never runs over an oversized text.
    const isPng =
      dataUrl.length <= 15_000_000 && /^data:image\/png;base64,[A-Za-z0-9+/=]+$/.test(dataUrl);
    return isPng ? { type: 'tolva-canvas:png', reqId, dataUrl } : null;
  }
  const html = toText(data.html);
  const isUsable = html !== '' && byteLength(html) <= 3_000_000;
  return isUsable ? { type: 'tolva-canvas:snapshot-html', reqId, html } : null;
}

/**
 * Validates and normalizes a message of the sandbox page. Returns null for messages that have to
 * be ignored.
 */
export function validateSandboxMessage(
  event: WindowMessage,
  frame: FrameIdentity,
  pendingIds: Pick<Set<string>, 'has'>,
): SandboxMessage | null {
  const data = parseFrameData(event, frame);
  if (!data) return null;
  // These types return before the nonce check below: a ready message needs no nonce, and an export
  // reply is matched by its request ID.
  switch (data.type) {
    case 'tolva-canvas:ready': {
      const caps: unknown[] = Array.isArray(data.caps) ? data.caps : [];
      const texts = caps.filter((one) => typeof one === 'string');
      return { type: data.type, caps: texts.slice(0, 16) };
    }
    case 'tolva-canvas:png':
    case 'tolva-canvas:snapshot':
    case 'tolva-canvas:snapshot-html':
    case 'tolva-canvas:export-error':
      return parseExportReply(data, pendingIds);
  }
  if (data.nonce !== frame.nonce) return null;
  switch (data.type) {
    case 'tolva-canvas:height': {
      const height = Number(data.height);
      if (!Number.isFinite(height)) return null;
      // Rounded, then held between 120 and 20000: 50 gives 120, and "300.4" gives 300.
      return { type: data.type, height: Math.min(20000, Math.max(120, Math.round(height))) };
    }
    case 'tolva-canvas:error': {
      // A missing line becomes NaN and null becomes 0; both end as null, since lines count from 1.
      const line = Number(data.line);
      return {
        type: data.type,
        message: collapseWhitespace(toText(data.message)).slice(0, 300),
        line: Number.isInteger(line) && line > 0 ? line : null,
      };
    }
    case 'tolva-canvas:action': {
      const choice = normalizeCanvasAction(data);
      return choice && { type: data.type, ...choice };
    }
    case 'tolva-canvas:context': {
      const context = normalizeCanvasContext(data);
      return context === null ? null : { type: data.type, context };
    }
  }
  return null;
}

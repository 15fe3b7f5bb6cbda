/*
 * Turns the untyped messages of an app into bounded values for the chat: a choice, made of a label
 * and optional JSON text, or a context as text. An action with a usable label is read directly,
 * and one without falls back to its payload. Null means that there was nothing usable or that the
 * text exceeds its byte limit, so callers have to handle it.
 */
import { byteLength } from '../../engine/byteLength';
import { collapseWhitespace } from '../../engine/collapseWhitespace';
import { toJsonText } from './toJson';

export interface CanvasChoice {
  label: string;
  /** The value as JSON. */
  value: string | null;
}

type Fields = Record<string, unknown>;

const isMissing = (value: unknown): value is null | undefined =>
  value === undefined || value === null;

const toLabel = (text: unknown): string =>
  typeof text === 'string' ? collapseWhitespace(text).slice(0, 120) : '';

/**
 * Measures bytes, not characters, so non-Latin text reaches the limit sooner. Null counts as not
 * fitting, which lets callers use the result as a string.
 */
const fitsLimit = (text: string | null, limit: number): text is string =>
  text !== null && byteLength(text) <= limit;

function parsePayload(payload: unknown): CanvasChoice | null {
  if (isMissing(payload)) return null;
  if (typeof payload === 'string') {
    const label = toLabel(payload);
    return label ? { label, value: null } : null;
  }
  if (typeof payload !== 'object') return { label: String(payload), value: null };
  // The limit covers the whole payload, including its label. The parts taken from it below are not
  // measured again.
  const text = toJsonText(payload);
  if (!fitsLimit(text, 16384)) return null;
  const { label: customLabel, value, ...others } = payload as Fields;
  const label = Array.isArray(payload) ? '' : toLabel(customLabel);
  if (label) {
    // Only null and undefined count as missing, so a value of 0 or false is still sent. Without a
    // value, the remaining fields take its place: `{ label: 'A', x: 1 }` sends the object with `x`
    // alone.
    if (!isMissing(value)) return { label, value: toJsonText(value) };
    return { label, value: Object.keys(others).length > 0 ? toJsonText(others) : null };
  }
  const short = collapseWhitespace(text).slice(0, 60);
  return { label: text.length > 60 ? `${short}…` : short, value: text };
}

/** Normalizes an action of an app. Apps send either a label with a value, or a payload. */
export function normalizeCanvasAction(data: Fields): CanvasChoice | null {
  const label = toLabel(data.label);
  if (!label) return 'payload' in data ? parsePayload(data.payload) : null;
  if (isMissing(data.value)) return { label, value: null };
  const value = toJsonText(data.value);
  return fitsLimit(value, 2048) ? { label, value } : null;
}

/**
 * Normalizes the context that an app offers. An empty text removes it. Returns null if it is too
 * large.
 */
export function normalizeCanvasContext(data: Fields): string | null {
  const hasOnlyText = typeof data.text === 'string' && data.context === undefined;
  const context = hasOnlyText ? data.text : data.context;
  // A null context skips the conversion and becomes the empty text that removes the context.
  const text = context === null ? '' : toJsonText(context);
  return fitsLimit(text, 4096) ? text : null;
}

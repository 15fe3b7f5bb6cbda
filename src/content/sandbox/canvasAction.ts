import { byteLength, collapse, toJsonText } from './measures';

export interface CanvasChoice {
  label: string;
  /** JSON text. */
  value: string | null;
}

type Fields = Record<string, unknown>;

const isMissing = (value: unknown): value is null | undefined =>
  value === undefined || value === null;

const labelOf = (text: unknown): string =>
  typeof text === 'string' ? collapse(text).slice(0, 120) : '';

const fits = (text: string | null, limit: number): text is string =>
  text !== null && byteLength(text) <= limit;

function readPayload(payload: unknown): CanvasChoice | null {
  if (isMissing(payload)) return null;
  if (typeof payload === 'string') {
    const label = labelOf(payload);
    return label ? { label, value: null } : null;
  }
  if (typeof payload !== 'object') return { label: String(payload), value: null };
  const text = toJsonText(payload);
  if (!fits(text, 16384)) return null;
  const { label: ownLabel, value, ...others } = payload as Fields;
  const label = Array.isArray(payload) ? '' : labelOf(ownLabel);
  if (label) {
    if (!isMissing(value)) return { label, value: toJsonText(value) };
    return { label, value: Object.keys(others).length > 0 ? toJsonText(others) : null };
  }
  const short = collapse(text).slice(0, 60);
  return { label: text.length > 60 ? `${short}…` : short, value: text };
}

/** The choice that an app reports, in either of the two forms that apps use. */
export function normalizeCanvasAction(data: Fields): CanvasChoice | null {
  const label = labelOf(data.label);
  if (!label) return 'payload' in data ? readPayload(data.payload) : null;
  if (isMissing(data.value)) return { label, value: null };
  const value = toJsonText(data.value);
  return fits(value, 2048) ? { label, value } : null;
}

/** The context that an app offers; an empty text takes it back, null means that it is refused. */
export function normalizeCanvasContext(data: Fields): string | null {
  const hasOnlyText = typeof data.text === 'string' && data.context === undefined;
  const context = hasOnlyText ? data.text : data.context;
  const text = context === null ? '' : toJsonText(context);
  return fits(text, 4096) ? text : null;
}

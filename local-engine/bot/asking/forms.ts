/*
 * Turns a filled-in form into a message of the user and settles the request behind the form. A
 * submit first looks for a message that already has its send id, then checks the form, its request
 * and its revision, and writes only after that. The text of the message comes from a walk through
 * the widget's tree of fields.
 */
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findMessage, findMessageBySend } from '../../homes/threads/messages';
import { findRequest } from '../../homes/threads/requests';
import type { WidgetRecord } from '../../wire';
import { addUserMessage, type Sent } from '../turn/conversation';
import { settle } from './decide';

export interface FormAction {
  threadId: string;
  messageId: string;
  sendId: string;
  /** The control that was pressed, and the revision of the form that it belonged to. */
  ref: string;
  rev: number;
  values: Record<string, unknown>;
}

/** Takes what the user filled in, once for each send id. */
export function submitForm(w: Workspace, action: FormAction): Sent {
  const { threadId, messageId, sendId, ref, rev, values } = action;
  // This stands before the checks, so that a repeated send gets its first message back instead of
  // a refusal because the form is answered by now.
  const known = findMessageBySend(w, sendId);
  if (known) return { ok: true, threadId: known.threadId, message: known.message };
  const { widget } = findMessage(w, threadId, messageId);
  const request = findRequest(w, threadId, messageId);
  if (!widget || !request) throw new Refusal(404, 'form_not_found', 'This form does not exist.');
  if (request.state === 'closed') {
    throw new Refusal(409, 'form_settled', 'This form was already answered.');
  }
  // A form without a revision counts as 0: a press with rev 0 passes there, but is refused once
  // the form is at 2.
  if (rev !== (widget.rev ?? 0)) {
    throw new Refusal(409, 'form_changed', 'This form has changed. Look at it again.');
  }
  const settled = { ref, values, at: w.clock.now() };
  return w.db.transaction(() => {
    const message = addUserMessage(w, threadId, { text: wordsOf(widget, values), sendId });
    settle(w, request, () => ({ widget: { ...widget, settled } }));
    return { ok: true, threadId, message };
  });
}

interface Field {
  name?: string;
  label?: string;
  children?: Field[];
}

/** What was filled in, as the user's own message. */
function wordsOf({ root }: WidgetRecord, values: Record<string, unknown>): string {
  // A parent comes before its children. A field without a name, a value or any text adds no line.
  const lines: string[] = [];
  const visit = ({ name, label, children = [] }: Field): void => {
    const given = name === undefined ? undefined : values[name];
    const own = (choice: unknown) => (choice === '__other__' ? values[`${name}Other`] : choice);
    const value = Array.isArray(given) ? given.map(own) : own(given);
    if (value !== undefined && value !== '') lines.push(`${label ?? name}: ${describe(value)}`);
    children.forEach(visit);
  };
  visit(root);
  return lines.join('\n') || 'Sent';
}

/**
 * A list of Tea and Milk becomes "Tea, Milk". False becomes a dash, so an unticked box is still
 * told.
 */
function describe(value: unknown): string {
  if (Array.isArray(value)) return value.join(', ');
  if (typeof value === 'boolean') return value ? '✓' : '–';
  return String(value);
}

/*
 * Turns a submitted form into a user message and closes the request behind it. `submitForm` looks
 * for an earlier result, checks the form, and only then writes. The message text comes from
 * walking the field tree, so its lines follow the order of the form, not that of the values.
 */
import { ApiError } from '../../base/http/apiError';
import { formatDay, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { WidgetRecord } from '../../wire';
import { findMessageBySendId, requireMessage } from '../../workspaces/threads/messages';
import { findRequest } from '../../workspaces/threads/userRequests';
import { addUserMessage, type SendResult } from '../turn/receiveMessage';
import { settleRequest } from './decide';

export interface FormAction {
  threadId: string;
  messageId: string;
  sendId: string;
  /** The pressed control, and the revision of the form that contained it. */
  ref: string;
  rev: number;
  values: Record<string, unknown>;
}

/**
 * Stores a submitted form. If the same submission arrives twice, the second call returns the
 * first result.
 */
export function submitForm(w: Workspace, action: FormAction): SendResult {
  const { threadId, messageId, sendId, ref, rev, values } = action;
  // Must precede the state check: a repeated submission finds its request closed and would get 409
  // instead of the first result.
  const earlier = findMessageBySendId(w, sendId);
  if (earlier) return { ok: true, threadId: earlier.threadId, message: earlier.message };
  const { widget } = requireMessage(w, threadId, messageId);
  const request = findRequest(w, threadId, messageId);
  if (!widget || !request) throw new ApiError(404, 'form_not_found', 'This form does not exist.');
  if (request.state === 'closed') {
    throw new ApiError(409, 'form_settled', 'This form has already been answered.');
  }
  // A form without a revision counts as 0.
  if (rev !== (widget.rev ?? 0)) {
    throw new ApiError(409, 'form_changed', 'This form has changed. Look at it again.');
  }
  const settled = { ref, values, at: w.clock.now() };
  // One transaction, so that a failure while settling also removes the message.
  return w.db.transaction(() => {
    const message = addUserMessage(w, threadId, {
      text: formatValues(w, widget, values),
      sendId,
      isForm: true,
    });
    settleRequest(w, request, () => ({ widget: { ...widget, settled } }));
    return { ok: true, threadId, message };
  });
}

interface Field {
  type?: string;
  name?: string;
  label?: string;
  children?: Field[];
}

/** Formats the submitted values as a message of the user. */
function formatValues(
  w: Workspace,
  { root }: WidgetRecord,
  values: Record<string, unknown>,
): string {
  const lines: string[] = [];
  const visit = ({ type, name, label, children = [] }: Field): void => {
    const rawValue = name === undefined ? undefined : values[name];
    // For a field `dish`, the choice `__other__` is replaced by `values.dishOther`, also within a
    // list.
    const resolveOther = (choice: unknown) =>
      choice === '__other__' ? values[`${name}Other`] : choice;
    const value = Array.isArray(rawValue) ? rawValue.map(resolveOther) : resolveOther(rawValue);
    // Unanswered fields are skipped, but `false`, 0 and an empty list still get a line.
    if (value !== undefined && value !== '') {
      const shown = type === 'dayPicker' ? formatDay(w, String(value)) : formatValue(value);
      // A label that ends a sentence needs no colon.
      lines.push(`${(label ?? name ?? '').replace(/(?<![?!.:])$/, ':')} ${shown}`);
    }
    children.forEach(visit);
  };
  visit(root);
  // Keeps the message from being empty when no field was filled in.
  return lines.join('\n') || translate(w, 'Sent');
}

function formatValue(value: unknown): string {
  if (Array.isArray(value)) return value.join(', ');
  if (typeof value === 'boolean') return value ? '✓' : '–';
  return String(value);
}

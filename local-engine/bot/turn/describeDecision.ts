import type { MessageRecord } from '../../wire';
import { isApprovedCall } from '../../workspaces/threads/threadContext';

/**
 * Describes a card at its place in the conversation. Returns null if the message has none. A
 * decision stands there only if the model has not read before that the question was open.
 */
export function describeDecision(message: MessageRecord): string | null {
  const { card, widget, secret, signIn, mutation, ownerAsked, heardBy } = message;
  if (!card && !widget && !secret && !signIn && !mutation && !ownerAsked) return null;
  if (heardBy || card?.autoApplied) return describeAnswer(message);
  if (card?.answeredInChat) return 'The user answers with their next message.';
  return ownerAsked
    ? 'The owner of what this needs was asked and has not answered yet. You will continue automatically when they have.'
    : 'The user has not answered this.';
}

/**
 * Describes for the model what was done or decided on a card. It reads as news that the user has
 * undone it.
 */
export function describeAnswer(message: MessageRecord): string {
  const { card, widget, secret, signIn, mutation } = message;
  if (isApprovedCall(message))
    return 'The user said yes, but nothing here shows that this has been done. Ask them before you call it again.';
  if (card?.answered === 'Deny') {
    const why = card.denyReason ? ` They say: ${String(card.denyReason)}` : '';
    const who = message.ownerAsked ? 'The owner of what this needs' : 'The user';
    return `${who} said no.${why} Do not try this again unless they ask for it.`;
  }
  if (card?.autoApplied) return `This is done: ${card.title}.`;
  if (card?.answered === 'Allow') return `The user said yes, and this is done: ${card.title}.`;
  if (card?.answered) return `The user chose: ${card.answeredText ?? card.answered}`;
  // A form that was closed without an answer has no values.
  if (widget?.settled?.values)
    return `The user filled the form in: ${JSON.stringify(widget.settled)}`;
  if (secret?.savedAt || secret?.provided) return 'The user put it into the vault.';
  if (signIn?.usesLogin) return 'You may use the saved login of this site: call fill_login.';
  if (signIn?.done) return 'The user has signed in.';
  if (secret?.dismissed || signIn?.cancelled) {
    return 'The user does not want to do this now. Do not ask again unless they bring it up.';
  }
  return mutation?.outcome ?? 'The user has not answered this.';
}

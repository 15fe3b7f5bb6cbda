import type { MessageRecord } from '../../wire';
import { isApprovedCall, isCallRequest } from '../../workspaces/threads/threadContext';

/** What the model reads in a copy about a question that was still open in the original. */
export const OPEN_IN_ORIGINAL =
  'This had not been answered when this conversation was copied. It may have been done there since, so ask the user before you call it again.';

/**
 * Describes the user's decision on a card for the model. Returns null if the message has no card.
 */
export function describeDecision(message: MessageRecord): string | null {
  const { card, widget, secret, signIn, mutation, elsewhere } = message;
  if (isApprovedCall(message)) {
    // The yes was given in another version of the conversation, or in the original of a copy.
    return elsewhere || !card?.requestId
      ? 'The user said yes, but nothing here shows that this has been done. Ask them before you call it again.'
      : 'The user said yes, but this has not been done yet. Call it again.';
  }
  if (message.ownerAsked && !card) {
    return 'The owner of what this needs was asked and has not answered yet. You will continue automatically when they have.';
  }
  if (card?.answered === 'Deny') {
    const why = card.denyReason ? ` They say: ${String(card.denyReason)}` : '';
    const who = message.ownerAsked ? 'The owner of what this needs' : 'The user';
    return `${who} said no.${why} Do not try this again unless they ask for it.`;
  }
  if (card?.undone) return `This was done, and the user has undone it: ${card.title}.`;
  if (card?.autoApplied) return `This is done: ${card.title}.`;
  if (card?.answered === 'Allow') return `The user said yes, and this is done: ${card.title}.`;
  if (card?.answeredInChat) return 'The user answers with their next message.';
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
  if (mutation?.outcome) return mutation.outcome;
  if (elsewhere && card && isCallRequest(card)) return OPEN_IN_ORIGINAL;
  const isOpen = card || widget || secret || signIn || mutation;
  return isOpen ? 'The user has not answered this.' : null;
}

import type { MessageRecord } from '../../wire';
import { isApprovedCall } from '../../workspaces/threads/threadContext';

/**
 * Describes the user's decision on a card for the model. Returns null if the message has no card.
 */
export function describeDecision(message: MessageRecord): string | null {
  const { card, widget, secret, signIn, mutation } = message;
  if (isApprovedCall(message)) {
    return 'The user said yes, but this has not been done yet. Call it again.';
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
  const isOpen = card || widget || secret || signIn || mutation;
  return isOpen ? 'The user has not answered this.' : null;
}

/*
 * Turns a user's decision into the bot's next message. continueAfter gets the request, looks the
 * message up again when the turn runs, and lets the request's kind pick a reply function. Those
 * functions work on the message record alone and return text, so what the user decided must
 * already be stored in the card, widget, secret or signIn part.
 */
import type { Workspace } from '../context';
import type { CardRecord, MessageRecord, WidgetRecord } from '../wire';
import type { RoutineRequest } from '../workspace/changes';
import { findMessage } from '../workspace/messages';
import type { Request } from '../workspace/requests';
import type { Script } from './turn';

/** What the bot says once the user has decided, judged by how the message stands now. */
export const continueAfter =
  (w: Workspace, { threadId, messageId, kind }: Request): Script =>
  async (turn) => {
    // Looked up inside the turn, not when the script is created, so the reply reflects the message
    // as it stands when the turn starts.
    const message = findMessage(w, threadId, messageId);
    await turn.think('The answer is here, so I go on from it.');
    return { text: replies[kind](message) };
  };

/**
 * The Record type demands a reply for each request kind, so a new kind does not compile without
 * one. The table may stand below its use because it is read when a turn runs, after the module has
 * loaded.
 */
const replies: Record<Request['kind'], (message: MessageRecord) => string> = {
  permission: ({ card }) => (card ? afterPermission(card) : ''),
  question: ({ card }) => afterQuestion(card?.answeredText ?? ''),
  widget: ({ widget }) => (widget ? afterForm(widget) : ''),
  secret: ({ secret }) =>
    secret?.dismissed
      ? 'No hurry. Ask me again when you have the key at hand.'
      : `Thank you. **${secret?.label ?? 'The value'}** is in your vault and I may use it. I never saw the value itself, and no message holds it.`,
  signIn: ({ signIn }) =>
    signIn?.cancelled
      ? 'All right, we leave it. Nothing was opened.'
      : `Good, you are signed in to **${signIn?.site ?? 'the site'}**. With a real site I would go on there; this one is only for practice.`,
};

function afterPermission(card: CardRecord): string {
  const routine = card.routineRequest as RoutineRequest | undefined;
  // The exact word 'Deny' selects the refusal; other values go on to the texts below.
  if (card.answered === 'Deny') {
    const reason = card.denyReason ? ` I noted your reason: “${card.denyReason}”` : '';
    return `All right, I leave it as it is. Nothing was changed.${reason}`;
  }
  // Permissions for something other than a routine carry no routineRequest and get a general
  // answer.
  if (!routine) return 'Thank you. You allowed it, so I went ahead.';
  return `Done. **${routine.name}** now runs every working day at 9:00. Each run opens a thread of its own here.`;
}

const afterQuestion = (day: string): string =>
  `A plan for **${day}**:

1. A slow breakfast, and nothing else before ten.
2. One thing that has waited for long. Only one.
3. A walk, whatever the weather says.
4. Something good to eat, with somebody you like.`;

/**
 * Without settled values each part falls back: "come to dinner soon! There will be something good
 * and room for all of you at the table."
 */
function afterForm({ settled }: WidgetRecord): string {
  const values = (settled?.values ?? {}) as Record<string, unknown>;
  // '__other__' marks a dish of the user's own, whose text is in dishOther. With dish '__other__'
  // and dishOther 'Pancakes' the invitation says "pancakes".
  const dish = values.dish === '__other__' ? values.dishOther : values.dish;
  // Both variants start with a space because the template joins them directly to "dinner".
  const day = values.day ? ` on **${values.day}**` : ' soon';
  const music = values.music === true ? ' Somebody brings a guitar.' : '';
  return `Here is your invitation:

> Dear friends,
>
> come to dinner${day}! There will be ${String(dish ?? 'something good').toLowerCase()} and room for ${values.guests ?? 'all of you'} at the table.${music}
>
> Bring only yourselves.`;
}

/*
 * Writes the practice bot's next words after the user has settled a request. The script looks the
 * message up again, then either hands a new-bot form over to be carried out or picks a reply by
 * the kind of request. The replies read the outcome from the card, widget, secret, sign-in or
 * mutation on that message, and put it into words through one shared phrase function.
 */
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { RoutineRequest } from '../../homes/threads/changes';
import { asksForCall } from '../../homes/threads/history';
import { findMessage } from '../../homes/threads/messages';
import type { Request } from '../../homes/threads/requests';
import type { CardRecord, MessageRecord, WidgetRecord } from '../../wire';
import { PRACTICE } from '../asking/cards';
import { sayNextRuns } from '../practice/proposeRoutine';
import { makeWishedBot, NEW_BOT } from '../practice/wishes';
import type { Script } from './turn';

/** What the bot says once the user has decided, judged by how the message stands now. */
export const continueAfter =
  (w: Workspace, { threadId, messageId, kind }: Request): Script =>
  async (turn) => {
    // Looked up when the script runs, not when it is made, so the reply reflects the decision
    // stored by then.
    const message = findMessage(w, threadId, messageId);
    await turn.think(phrase(w, 'The answer is here, so I go on from it.'));
    // Must come before the table of replies: this form is also a widget, and would otherwise be
    // answered with the dinner invitation.
    if (message.widget?.root.ref === NEW_BOT) return makeWishedBot(turn, message.widget);
    return { text: replies[kind](message, (text, values) => phrase(w, text, values), w) };
  };

/**
 * This is phrase with the workspace already bound, so a helper takes w only if it needs it for
 * something else, as afterPermission does for the run times.
 */
type Say = (text: string, values?: Record<string, string>) => string;

type Reply = (message: MessageRecord, say: Say, w: Workspace) => string;

/**
 * Typed by the kinds of request, so a new kind does not compile until it has a reply here. A
 * message without the expected card or widget yields an empty text.
 */
const replies: Record<Request['kind'], Reply> = {
  permission: ({ card }, say, w) => (card ? afterPermission(card, say, w) : ''),
  owner: ({ card }, say, w) => (card ? afterPermission(card, say, w) : ''),
  question: ({ card }, say) => say(dayPlan, { day: card?.answeredText ?? '' }),
  widget: ({ widget }, say) => (widget ? afterForm(widget, say) : ''),
  secret: ({ secret }, say) =>
    secret?.dismissed
      ? say('No hurry. Ask me again when you have the key at hand.')
      : say(
          'Thank you. **{label}** is in your vault and I may use it. I never saw the value itself, and no message holds it.',
          { label: secret?.label ?? '' },
        ),
  signIn: ({ signIn }, say) =>
    signIn?.cancelled
      ? say('All right, we leave it. Nothing was opened.')
      : say(
          'Good, you are signed in to **{site}**. With a real site I would go on there; this one is only for practice.',
          { site: signIn?.site ?? '' },
        ),
  mutation: ({ mutation }, say) => say(afterMutation[mutation?.state ?? ''] ?? ''),
  // No bot has asked.
  access: () => '',
};

/**
 * Keyed by the state of the mutation. A state that is not listed falls back to an empty text in
 * the caller.
 */
const afterMutation: Record<string, string> = {
  succeeded: 'Done. The service has taken it.',
  rejected_remote: 'The service did not take it. I have not tried again.',
  uncertain:
    'I cannot tell whether the service has done it. Please look there before you ask me again.',
  denied: 'All right, I leave it as it is. Nothing was changed.',
};

/**
 * The order of the checks matters: a denial is answered before the card's purpose is looked at,
 * and the cases without a routine are gone before its schedule is read.
 */
function afterPermission(card: CardRecord, say: Say, w: Workspace): string {
  const routine = card.routineRequest as RoutineRequest | undefined;
  if (card.answered === 'Deny') {
    const unchanged = say('All right, I leave it as it is. Nothing was changed.');
    if (!card.denyReason) return unchanged;
    return `${unchanged} ${say('I noted your reason: “{reason}”', { reason: String(card.denyReason) })}`;
  }
  if (asksForCall(card)) return say('Thank you. The step above says how it went.');
  if (card.tool === PRACTICE) {
    return say('Thank you. With a real task I would begin now; this one is only for practice.');
  }
  // A removed routine must leave here, or the reply would announce a next run for it.
  if (routine?.isRemoved || card.webhookRequest) return say('Done. It is gone.');
  if (!routine) return say('Thank you. You allowed it, so I went ahead.');
  // Only the nearest run is named; if the schedule yields none, the time stays empty.
  const time = sayNextRuns(w, routine.schedule)[0] ?? '';
  if (routine.earlier)
    return say('Done. **{name}** runs next on {time}.', { name: routine.name, time });
  return say(
    'Done. **{name}** runs for the first time on {time}. Each run opens a chat of its own here.',
    { name: routine.name, time },
  );
}

const dayPlan = `A plan for **{day}**:

1. A slow breakfast, and nothing else before ten.
2. One thing that has waited for long. Only one.
3. A walk, whatever the weather says.
4. Something good to eat, with somebody you like.`;

/**
 * Fills the invitation from the submitted values, with a default for each field that is missing,
 * so a form without values still gives a whole text.
 */
function afterForm({ settled }: WidgetRecord, say: Say): string {
  const values = (settled?.values ?? {}) as Record<string, unknown>;
  // The form marks a free entry with this value, and the words typed by the user are then in
  // dishOther.
  const dish = values.dish === '__other__' ? values.dishOther : values.dish;
  // The day and music pieces bring their own leading space because the template has none before
  // them: without a day, "dinner{day}!" becomes "dinner soon!", and without music nothing is left
  // over.
  return say(invitation, {
    day: values.day ? say(' on **{day}**', { day: String(values.day) }) : say(' soon'),
    dish: say(String(dish ?? 'something good')).toLowerCase(),
    guests: String(values.guests ?? say('all of you')),
    music: values.music === true ? say(' Somebody brings a guitar.') : '',
  });
}

const invitation = `Here is your invitation:

> Dear friends,
>
> come to dinner{day}! There will be {dish} and room for {guests} at the table.{music}
>
> Bring only yourselves.`;

/*
 * Carries on a practice conversation once the user has dealt with a request such as a card, a form
 * or a sign-in. The handler loads the message only when it runs, then picks the reply from
 * `replies` by the kind of the request. Each entry reads its own part of the message and passes
 * its text through a translate function that is bound to the workspace. The form for a new bot is
 * the exception, as it leads to an action of its own.
 */
import { formatDay, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { CardRecord, MessageRecord, WidgetRecord } from '../../wire';
import { IS_GONE, IS_TOO_LATE, type RoutineRequest } from '../../workspaces/threads/cardChanges';
import { requireMessage } from '../../workspaces/threads/messages';
import { isCallRequest } from '../../workspaces/threads/threadContext';
import type { UserRequest } from '../../workspaces/threads/userRequests';
import { formatNextRuns } from '../tools/routineProposal';
import type { TurnHandler } from '../turn/turn';
import { createBotFromForm, NEW_BOT_FORM } from './overviewIntents';
import { PRACTICE_TOOL } from './practiceCards';

/** Returns a handler that replies to the user's decision, as it is now stored in the message. */
export const continuePractice =
  (w: Workspace, { threadId, messageId, kind }: UserRequest): TurnHandler =>
  async (turn) => {
    const message = requireMessage(w, threadId, messageId);
    await turn.think(translate(w, "I have the answer, so I'll carry on from there."));
    // Has to come before the table: this form is a widget too, and `afterForm` would turn its
    // values into a dinner invitation.
    if (message.widget?.root.ref === NEW_BOT_FORM) return createBotFromForm(turn, message.widget);
    return { text: replies[kind](message, (text, values) => translate(w, text, values), w) };
  };

type Translate = (text: string, values?: Record<string, string>) => string;

type FormatReply = (message: MessageRecord, say: Translate, w: Workspace) => string;

/**
 * The type demands an entry for every kind, so a new kind of request does not compile until it has
 * a reply here. If the message lacks the expected part, the entries fall back to an empty text or
 * empty values.
 */
const replies: Record<UserRequest['kind'], FormatReply> = {
  permission: ({ card }, translate, w) => (card ? afterPermission(card, translate, w) : ''),
  owner: ({ card }, translate, w) => (card ? afterPermission(card, translate, w) : ''),
  question: ({ card }, translate) => translate(dayPlan, { day: card?.answeredText ?? '' }),
  widget: ({ widget }, translate, w) => (widget ? afterForm(widget, translate, w) : ''),
  secret: ({ secret }, translate) =>
    secret?.dismissed
      ? translate('No hurry. Ask me again when you have the key.')
      : translate(
          "Thank you. **{label}** is in your vault, and I can use it. I never saw the value itself, and it isn't in any message.",
          { label: secret?.label ?? '' },
        ),
  signIn: ({ signIn }, translate) =>
    signIn?.cancelled
      ? translate("All right, let's leave it. Nothing was opened.")
      : translate(
          'Good, you are signed in to **{site}**. On a real site I would carry on from here, but this one is only for practice.',
          { site: signIn?.site ?? '' },
        ),
  // A state without a text in `afterMutation` gives an empty reply.
  mutation: ({ mutation }, translate) => translate(afterMutation[mutation?.state ?? ''] ?? ''),
  // Other people send requests for access, not a bot, so there is no reply.
  access: () => '',
};

const afterMutation: Record<string, string> = {
  succeeded: 'Done. The service accepted it.',
  rejected_remote: "The service did not accept it. I haven't tried again.",
  uncertain:
    "I can't tell whether it went through. Please check with the service before you ask me again.",
  denied: "All right, I'll leave it as it is. Nothing was changed.",
};

/**
 * The order of the checks decides the reply. A refusal comes first, then the flags that keep an
 * allowed card from being reported as done, then the special kinds of card, and the routines last.
 */
function afterPermission(card: CardRecord, translate: Translate, w: Workspace): string {
  const routine = card.routineRequest as RoutineRequest | undefined;
  if (card.answered === 'Deny') {
    const unchanged = translate("All right, I'll leave it as it is. Nothing was changed.");
    if (!card.denyReason) return unchanged;
    return `${unchanged} ${translate('I noted your reason: “{reason}”', { reason: String(card.denyReason) })}`;
  }
  if (card.isGone) return translate(IS_GONE);
  if (routine?.isTooLate) return translate(IS_TOO_LATE);
  if (isCallRequest(card)) return translate('Thank you. The step above shows how it went.');
  if (card.tool === PRACTICE_TOOL) {
    return translate(
      'Thank you. With a real task I would start now, but this one is only for practice.',
    );
  }
  // Checked before the schedule is read, since a removed routine must not be announced with a next
  // run.
  if (routine?.isRemoved || card.webhookRequest) return translate("Done. I've removed it.");
  if (!routine) return translate('Thank you. You allowed it, so I went ahead.');
  // Only the first of the coming runs is named. The time stays empty if there is none.
  const time = formatNextRuns(w, routine.schedule)[0] ?? '';
  // Comes before the check for "once", so a routine with `earlier` set is told when it runs next,
  // whatever its schedule is.
  if (routine.earlier)
    return translate('Done. **{name}** runs next on {time}.', { name: routine.name, time });
  if (routine.schedule.type === 'once')
    return translate("Done. I'll remind you here on {time}.", { time });
  return translate(
    'Done. **{name}** runs for the first time on {time}. Each run gets its own chat here.',
    { name: routine.name, time },
  );
}

const dayPlan = `Your plan: **{day}**

1. A slow breakfast, and nothing else before ten.
2. One thing you have been putting off. Only one.
3. A walk, whatever the weather says.
4. Something good to eat, with somebody you like.`;

/**
 * Every field may be missing. Without any values the invitation says "come to dinner soon", with
 * "something good" to eat and room for "all of you".
 */
function afterForm({ settled }: WidgetRecord, translate: Translate, w: Workspace): string {
  const values = (settled?.values ?? {}) as Record<string, unknown>;
  // With "__other__" chosen, the dish is what the user typed into the second field: "Borscht"
  // there appears as "borscht" in the invitation.
  const dish = values.dish === '__other__' ? values.dishOther : values.dish;
  return translate(invitation, {
    day: values.day
      ? translate(' on **{day}**', { day: formatDay(w, String(values.day)) })
      : translate(' soon'),
    dish: translate(String(dish ?? 'something good')).toLowerCase(),
    guests: String(values.guests ?? translate('all of you')),
    music: values.music === true ? translate(' Somebody is bringing a guitar.') : '',
  });
}

/**
 * `{day}` and `{music}` follow the text without a space because their values bring their own. This
 * way no gap is left when nobody brings a guitar.
 */
const invitation = `Here is your invitation:

> Dear friends,
>
> come to dinner{day}! There will be {dish} and room for {guests} at the table.{music}
>
> Bring only yourselves.`;

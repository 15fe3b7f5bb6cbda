/*
 * Answers practice messages with sample cards and proposes real routines. The routine handlers
 * build a request, turn it into a card and pass it to proposeRoutine, which declines in hosted
 * places and otherwise hands over to proposeChange; a callback then picks the words, depending on
 * whether approval was already given. The question, form, secret and sign-in handlers ignore the
 * turn and return ready-made data. findRescheduleHandler first decides whether a message concerns
 * a routine of this bot, and only then returns a handler.
 */
import { newId } from '../../base/ids';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { getHostedPlace } from '../../sharing/loan';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';
import {
  applyWithUndo,
  findApprovalSource,
  proposeChange,
  requestApproval,
} from '../approvals/requestApproval';
import { findByName, NoSingleMatch } from '../tools/findByName';
import { findOwnedByOtherBot } from '../tools/otherBots';
import {
  findRoutinesByName,
  listRoutinesOfBot,
  makeRoutineCard,
  makeRoutineChange,
} from '../tools/routineProposal';
import type { Answer, Turn, TurnHandler } from '../turn/turn';
import { describeNameError } from './describeNameError';
import { parseRescheduleIntent, type RoutineIntent } from './routineIntents';

/** The tool name of practice cards, which have no action behind them. */
export const PRACTICE_TOOL = 'practice';

/**
 * Weekdays count from 0 for Sunday, so 1 to 5 means Monday to Friday.
 */
const everyWorkday = { type: 'weekly', time: '09:00', weekdays: [1, 2, 3, 4, 5] };

/**
 * Name and prompt are translated when the request is built, so the routine carries the language of
 * that moment. Proposals pass `enabled` as true, showUndoCard as false.
 */
const makeMorningSummary = (w: Workspace, enabled: boolean) => ({
  name: translate(w, 'Morning summary'),
  prompt: translate(w, 'Sum up what happened since yesterday and what waits for me today.'),
  schedule: everyWorkday,
  enabled,
});

/**
 * The keys match the values that `allowedBy` has in the callbacks below. A further approval source
 * needs an entry here, or its reply would have no text.
 */
const autoApprovedTexts = {
  allowlist: 'You allowed this before, so I set it up right away. **Undo** removes it.',
  mode: "I'm allowed to act here without asking, so I set it up right away. **Undo** removes it.",
};

/**
 * Proposes a new or changed routine. Rooms and demos have no page on which users could manage
 * routines, so the bot declines there.
 */
export const proposeRoutine = (...proposal: Parameters<typeof proposeChange>): Answer =>
  getHostedPlace(proposal[0])
    ? { text: "I can't do anything on a schedule here. Ask a bot for that in a chat of your own." }
    : proposeChange(...proposal);

export const proposeMorningSummary: TurnHandler = async (turn) => {
  // The title belongs to the card and is fixed before proposeChange runs, so the approval is
  // looked up here too: with one the title states, without one it asks.
  const isAllowed = findApprovalSource(turn, 'trigger:create');
  const text = isAllowed ? 'Set up “Morning summary”' : 'Set up “Morning summary”?';
  const card = makeRoutineCard(turn, { text }, makeMorningSummary(turn.w, true));
  const question =
    'I can send you a summary at nine every working day. It only starts if you agree:';
  return proposeRoutine(turn, card, (allowedBy) =>
    allowedBy ? autoApprovedTexts[allowedBy] : question,
  );
};

export const showApprovalCard: TurnHandler = async (turn) => {
  // In a room proposeRoutine would decline, so a card with nothing behind it is shown there.
  // Elsewhere the morning summary serves as the example.
  if (getHostedPlace(turn) !== 'room') return proposeMorningSummary(turn);
  const text = 'I ask before I change anything. Here is what that looks like:';
  const subtitle = 'This will not change anything.';
  return requestApproval(turn, text, { title: 'May I begin?', subtitle, tool: PRACTICE_TOOL });
};

/** Proposes a routine for a message such as "every morning at 8". */
export async function proposeRequestedRoutine(turn: Turn, { schedule, task }: RoutineIntent) {
  const { w } = turn;
  // An empty task, as from “every night at 2”, falls back to the morning summary. `schedule` comes
  // after the spread so that daily 02:00 replaces nine o'clock on working days.
  const request = task
    ? { name: toSingleLine(task, 40), prompt: task, schedule, enabled: true }
    : { ...makeMorningSummary(w, true), schedule };
  const card = makeRoutineCard(turn, request.name, request);
  const question =
    schedule.type === 'once'
      ? 'I can remind you. It only counts if you agree:'
      : 'I can do that on my own, as often as you like. It only starts if you agree:';
  return proposeRoutine(turn, card, (allowedBy) =>
    allowedBy ? autoApprovedTexts[allowedBy] : question,
  );
}

/**
 * Anchored at both ends: “it” and “the time” name no particular routine, while “the time table” is
 * looked up as a name.
 */
const genericNames =
  /^(it|this|that|(the |its |my )?(time|routine)|е[её]|его|это|время|рутину|запуск)$/iu;

/**
 * Returns the handler for a message that moves one of this bot's routines to another time, or
 * null if the message asks for something else.
 */
export function findRescheduleHandler(turn: Turn, text: string): TurnHandler | null {
  const intent = parseRescheduleIntent(text, turn.w.clock.now());
  if (!intent) return null;
  // Routines that cannot take the new time drop out before names are compared. “Move it to 10”
  // turns daily 08:00 into 10:00 but gives null for one that runs every 30 minutes.
  const movable = listRoutinesOfBot(turn).flatMap((routine) => {
    const schedule = intent.changeSchedule(routine.schedule);
    return schedule ? [makeRoutineChange(routine, { schedule })] : [];
  });
  const { what } = intent;
  const isGeneric = genericNames.test(what);
  // A generic word takes the last movable routine in list order, which leaves `others` empty, so
  // no question about the name follows.
  const [moved, ...others] = isGeneric
    ? movable.slice(-1)
    : findByName(movable, what, ({ name, prompt }) => ({ name, about: prompt }));
  if (!moved) {
    // A name without a match here may belong to another bot, and then the reply says so. A generic
    // word points to no owner, so that search is skipped. Null leaves the message to the caller.
    const ownerError =
      !isGeneric && findOwnedByOtherBot(turn, (other) => findRoutinesByName(other, what));
    return ownerError ? async () => describeNameError(turn, ownerError) : null;
  }
  return async () => {
    // With several matches nothing is changed; the reply is built from the names of them all.
    if (others.length > 0) {
      return describeNameError(turn, new NoSingleMatch([moved, ...others].map(({ name }) => name)));
    }
    const card = makeRoutineCard(turn, moved.name, moved);
    return proposeRoutine(turn, card, (allowedBy) =>
      allowedBy
        ? 'You allowed this before, so I changed it right away. **Undo** changes it back.'
        : "Like this? I'll change it once you agree:",
    );
  };
}

export const showUndoCard: TurnHandler = async (turn) => {
  const text =
    'I prepared a routine for you on my own. It is paused and does nothing until you switch it on, so I did not ask first. **Undo** removes it.';
  const title = { text: 'Prepared “Morning summary”, paused' };
  // This applies the card without a question, which the text justifies by the routine being
  // paused. If `false` became true, both text and title would be wrong.
  return applyWithUndo(
    turn,
    text,
    makeRoutineCard(turn, title, makeMorningSummary(turn.w, false)),
    'rule',
  );
};

/**
 * The id is made inside the handler, not once for the module, so two question cards do not share
 * one.
 */
export const showQuestionCard: TurnHandler = async () => ({
  text: 'I can plan a day for you. I just need to know one thing first:',
  card: {
    title: 'Which day should I plan?',
    subtitle: 'Choose one, or write your own.',
    options: ['Tomorrow', 'Saturday', 'The first day of my holiday'],
    requestId: newId(),
    requestType: 'question',
  },
});

/**
 * For the dishes, `value` holds the whole phrase that `label` and `description` split for display:
 * “Soup” and “with fresh bread”.
 */
export const showForm: TurnHandler = async () => ({
  text: "Tell me a little about the evening, and I'll write the invitation:",
  widget: {
    rev: 1,
    root: {
      type: 'form',
      ref: 'invitation',
      title: 'A small dinner',
      children: [
        {
          type: 'choiceList',
          name: 'dish',
          label: 'What are you cooking?',
          allowOther: true,
          options: [
            { value: 'Soup and fresh bread', label: 'Soup', description: 'with fresh bread' },
            {
              value: 'A big pan of risotto',
              label: 'Risotto',
              description: 'one big pan for everyone',
            },
          ],
        },
        { type: 'dayPicker', name: 'day', label: 'Day' },
        { type: 'input', name: 'guests', label: 'Guests', inputType: 'number', defaultValue: '6' },
        { type: 'checkbox', name: 'music', label: 'Somebody is bringing a guitar' },
        { type: 'button', label: 'Write the invitation', submit: true },
      ],
    },
  },
});

export const showSecretField: TurnHandler = async () => ({
  text: 'I need a key for this. Enter it in the field below, not in the chat: it goes straight into your vault, and I only learn that it is there. For practice, any text will do.',
  secret: {
    target: 'customSecret',
    label: 'Practice key',
    description: 'Stored in your vault on this computer. No message ever shows it.',
    placeholder: 'Any text will do',
  },
});

/**
 * Nothing here waits for a sign-in, so the text asks the user to report back in the chat.
 */
export const showSignInCard: TurnHandler = async () => ({
  text: 'On some sites you need to sign in yourself. This is how I ask you to. There is no real site behind this one, so just say that you are done:',
  signIn: {
    site: 'Practice library',
    reason: 'To see which books are due back.',
    need: 'password',
  },
});

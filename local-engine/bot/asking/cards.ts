/*
 * Builds the cards, forms and fields with which a bot asks the user for something. Routines take
 * one path: a script makes a routine card, and proposeRoutine either refuses or hands it to
 * propose together with a function that words the message. That function learns whether the action
 * was allowed beforehand, so the same card can serve as a question or as a report. The scripts at
 * the end return fixed answers and change nothing themselves.
 */
import { newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { inOneLine } from '../../homes/threads/oneLine';
import { withinOf } from '../../sharing/loan';
import { changeOf, findRoutines, routineCard, routinesOf } from '../practice/proposeRoutine';
import { type RoutineWish, readMoveWish } from '../practice/routineWish';
import { sayUnclear } from '../practice/sayUnclear';
import { findElsewhere } from '../tools/elsewhere';
import { findNamed, Unclear } from '../tools/findNamed';
import type { Answer, Script, Turn } from '../turn/turn';
import { askFor, doAtOnce, propose, whoAllows } from './permission';

/** Behind such a card stands nothing. */
export const PRACTICE = 'practice';

const everyWorkday = { type: 'weekly', time: '09:00', weekdays: [1, 2, 3, 4, 5] };

/**
 * Shared by the offer, which is enabled, and by undo, which prepares it paused. Name and prompt
 * are put into the user's language here, because they become the content of the routine.
 */
const morningSummary = (w: Workspace, enabled: boolean) => ({
  name: phrase(w, 'Morning summary'),
  prompt: phrase(w, 'Sum up what happened since yesterday and what waits for me today.'),
  schedule: everyWorkday,
  enabled,
});

/**
 * The keys are the values that the callbacks below receive as allowedBy, so a new reason for
 * acting at once needs its own sentence here.
 */
const setUpAlready = {
  allowlist: 'You allowed this before, so I set it up at once. **Undo** takes it back.',
  mode: 'I may act here without asking, so I set it up at once. **Undo** takes it back.',
};

/** Puts a routine, or a change of one, before the user. In rooms and demos nobody could look after it. */
export const proposeRoutine = (...proposal: Parameters<typeof propose>): Answer =>
  withinOf(proposal[0])
    ? { text: 'Here I can do nothing on a schedule. Ask a bot for that in a chat of your own.' }
    : propose(...proposal);

export const offerSummary: Script = async (turn) => {
  const isAllowed = whoAllows(turn, 'trigger:create');
  // The question mark goes once the action is already allowed, since the card then reports what
  // was done.
  const text = isAllowed ? 'Set up “Morning summary”' : 'Set up “Morning summary”?';
  const card = routineCard(turn, { text }, morningSummary(turn.w, true));
  const question = 'I can sum up each working day for you at nine. It only starts with your yes:';
  return proposeRoutine(turn, card, (allowedBy) =>
    allowedBy ? setUpAlready[allowedBy] : question,
  );
};

/** Shows how an action waits for a yes. */
export const ask: Script = async (turn) => {
  // In a room proposeRoutine would only answer that it can't schedule anything, so a practice card
  // shows there how asking works.
  if (withinOf(turn) !== 'room') return offerSummary(turn);
  const text = 'Before I change anything, I ask. For practice it looks like this:';
  const subtitle = 'Nothing will be changed by it.';
  return askFor(turn, text, { title: 'May I begin?', subtitle, tool: PRACTICE });
};

/** Offers to do again and again what a message wants so. */
export async function offerRoutine(turn: Turn, { schedule, task }: RoutineWish) {
  const { w } = turn;
  // The task serves twice: shortened to one line as the name, and in full as the prompt. Without a
  // task the morning summary is used, and the schedule written after the spread replaces its nine
  // o'clock on workdays.
  const request = task
    ? { name: inOneLine(task, 40), prompt: task, schedule, enabled: true }
    : { ...morningSummary(w, true), schedule };
  const card = routineCard(turn, request.name, request);
  const question = 'I can do that on my own, as often as you like. It only starts with your yes:';
  return proposeRoutine(turn, card, (allowedBy) =>
    allowedBy ? setUpAlready[allowedBy] : question,
  );
}

/**
 * Must match the whole text, in upper or lower case. “my routine” names no routine in particular
 * and matches, while “the morning routine” does not and is looked up by name.
 */
const anyRoutine =
  /^(it|this|that|(the |its |my )?(time|routine)|е[её]|его|это|время|рутину|запуск)$/iu;

/** The script for a message that moves a routine of this bot to another time, or none. */
export function moveScript(turn: Turn, text: string): Script | null {
  // Null tells the caller that this message is not about moving a routine, or that none here fits.
  const wish = readMoveWish(text, turn.w.clock.now());
  if (!wish) return null;
  // Keeps only routines whose present schedule the wish can turn into a new one, each already
  // carrying the changed schedule. A routine that the wish does not fit can therefore not make the
  // name unclear.
  const movable = routinesOf(turn).flatMap((routine) => {
    const schedule = wish.from(routine.schedule);
    return schedule ? [changeOf(routine, { schedule })] : [];
  });
  const { what } = wish;
  const isAny = anyRoutine.test(what);
  // For a word like “it” the last movable routine is taken, so there are never others to choose
  // between. With a name, every match comes back, and more than one leads to a question.
  const [moved, ...others] = isAny
    ? movable.slice(-1)
    : findNamed(movable, what, ({ name, prompt }) => ({ name, about: prompt }));
  if (!moved) {
    // Only a real name is worth looking for elsewhere. “It” with nothing to move here ends in
    // null.
    const elsewhere = !isAny && findElsewhere(turn, (other) => findRoutines(other, what));
    return elsewhere ? async () => sayUnclear(turn, elsewhere) : null;
  }
  return async () => {
    // Asks which one is meant before any card is made, so nothing is changed on a guess.
    if (others.length > 0) {
      return sayUnclear(turn, new Unclear([moved, ...others].map(({ name }) => name)));
    }
    const card = routineCard(turn, moved.name, moved);
    return proposeRoutine(turn, card, (allowedBy) =>
      allowedBy
        ? 'You allowed this before, so I changed it at once. **Undo** takes it back.'
        : 'Like this? I change it once you say yes:',
    );
  };
}

export const undo: Script = async (turn) => {
  const text =
    'I prepared a routine for you on my own. It is paused and does nothing until you switch it on, so I did not ask first. **Undo** takes it away again.';
  // The routine is created with enabled false. That is why doAtOnce may be used here without a
  // yes: nothing runs until the user switches it on.
  const title = { text: 'Prepared “Morning summary”, paused' };
  return doAtOnce(turn, text, routineCard(turn, title, morningSummary(turn.w, false)), 'rule');
};

export const question: Script = async () => ({
  text: 'I can plan a day for you. One thing I need to know first:',
  card: {
    title: 'Which day shall I plan?',
    subtitle: 'Choose one, or write your own.',
    options: ['Tomorrow', 'Saturday', 'The first day of my holidays'],
    requestId: newId(),
    requestType: 'question',
  },
});

export const form: Script = async () => ({
  text: 'Tell me a little about the evening, and I write the invitation:',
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
          label: 'What is on the table?',
          allowOther: true,
          options: [
            { value: 'Soup and fresh bread', label: 'Soup', description: 'with fresh bread' },
            { value: 'A big pan of risotto', label: 'Risotto', description: 'one big pan for all' },
          ],
        },
        { type: 'dayPicker', name: 'day', label: 'Day' },
        { type: 'input', name: 'guests', label: 'Guests', inputType: 'number', defaultValue: '6' },
        { type: 'checkbox', name: 'music', label: 'Somebody brings a guitar' },
        { type: 'button', label: 'Write the invitation', submit: true },
      ],
    },
  },
});

export const secret: Script = async () => ({
  text: 'For this I would need a key. Put it into the field below and not into the chat: it goes straight into your vault, and I only learn that it is there. For practice any text will do.',
  secret: {
    target: 'customSecret',
    label: 'Practice key',
    description: 'Stored in your vault on this computer. No message ever shows it.',
    placeholder: 'Any text will do',
  },
});

export const signIn: Script = async () => ({
  text: 'Some sites want you to sign in yourself. This is how I ask for it. There is no real site behind this one, so simply say that you are done:',
  signIn: {
    site: 'Practice library',
    reason: 'To see which books are due back.',
    need: 'password',
  },
});

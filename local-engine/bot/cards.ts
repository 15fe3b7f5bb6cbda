/*
 * Scripts for the moments when the bot needs something from the user or acts ahead of a yes. The
 * first two build a routine card and hand it to askFor or doAtOnce. The others resolve to plain
 * data: a text plus one card, widget, secret or sign-in request. Field names, labels and options
 * set here come back in the replies of continue.ts, so wording and names in the two files have to
 * change together.
 */
import { newId } from '../ids';
import { defaultZone } from '../workspace/schedule';
import { askFor, doAtOnce, whoAllows } from './permission';
import type { Script } from './turn';

/**
 * The cron fields mean minute 0, hour 9, Monday to Friday, in the default time zone. The card's
 * subtitle and the reply after a permission both spell out 9:00 on working days as fixed text, so
 * a new expression needs new wording in both places.
 */
const morningRoutine = (enabled: boolean) => ({
  name: 'Morning summary',
  prompt: 'Sum up what happened since yesterday and what waits for me today.',
  schedule: { type: 'cron', expression: '0 9 * * 1-5', timeZone: defaultZone() },
  enabled,
});

/**
 * The flag ends up only in the routine request. The title is phrased as a question, which is why
 * callers that act without asking replace it.
 */
const routineCard = (enabled: boolean) => ({
  title: 'Set up “Morning summary”?',
  subtitle: 'A routine that writes to you every working day at 9:00.',
  tool: 'trigger',
  allowKey: 'trigger:create',
  routineRequest: morningRoutine(enabled),
});

export const ask: Script = async (turn) => {
  const card = routineCard(true);
  // A truthy result names what allows the action and is passed on to doAtOnce. Otherwise the same
  // card goes out as a question.
  const allowedBy = whoAllows(turn, card.allowKey);
  if (!allowedBy) {
    const text = 'I can sum up each working day for you at nine. It only starts with your yes:';
    return askFor(turn, text, card);
  }
  const text = 'You allowed this before, so I set it up at once. **Undo** takes it back.';
  // The new title has to follow the spread, or the card's question would overwrite it.
  return doAtOnce(turn, text, { ...card, title: 'Set up “Morning summary”' }, allowedBy);
};

export const undo: Script = async (turn) => {
  const text =
    'I prepared a routine for you on my own. It is paused and does nothing until you switch it on, so I did not ask first. **Undo** takes it away again.';
  const card = { ...routineCard(false), title: 'Prepared “Morning summary”, paused' };
  // Passes 'rule' where ask passes the result of whoAllows, so no permission is looked up. That
  // fits a card built with false, whose routine starts out disabled.
  return doAtOnce(turn, text, card, 'rule');
};

/**
 * The id is made inside the function, so two questions do not share one. The chosen or typed day
 * is later read from the card's answeredText.
 */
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

/**
 * afterForm reads the values by these names: dish, day, guests and music. It puts the dish in
 * lower case into a sentence, so "Soup and fresh bread" becomes "There will be soup and fresh
 * bread"; option values must read well there.
 */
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

/**
 * The label returns in the thanks: "**Practice key** is in your vault".
 */
export const secret: Script = async () => ({
  text: 'For this I would need a key. Put it into the field below and not into the chat: it goes straight into your vault, and I only learn that it is there. For practice any text will do.',
  secret: {
    target: 'customSecret',
    label: 'Practice key',
    description: 'Stored in your vault on this computer. No message ever shows it.',
    placeholder: 'Any text will do',
  },
});

/**
 * The site is repeated in the reply once the user is done.
 */
export const signIn: Script = async () => ({
  text: 'Some sites want you to sign in yourself. This is how I ask for it. There is no real site behind this one, so simply say that you are done:',
  signIn: {
    site: 'Practice library',
    reason: 'To see which books are due back.',
    need: 'password',
  },
});

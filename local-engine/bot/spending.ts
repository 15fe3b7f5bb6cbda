/*
 * Stops a turn that a used-up spending cap forbids. The check throws a `StoppedByCap` that carries
 * the explanation in the user's language, so it must run before the turn does any work: the texts
 * say that nothing has begun.
 */
import type { Workspace } from '../context';
import { type Cap, findStoppingCap } from '../models/spendCaps';
import { languageOf, phrase } from './language';
import { StoppedByCap, type Turn } from './turn';

const reasons = {
  server: {
    day: 'All of Tolva has used up its {limit} for today, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
    month:
      'All of Tolva has used up its {limit} for this month, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
  },
  bot: {
    day: 'I have used up my {limit} for today, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
    month:
      'I have used up my {limit} for this month, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
  },
};

function explain(w: Workspace, { scope, period, unit, limit, resetsAt }: Cap): string {
  // Every language but Russian gets American formats, so a limit of 5 in dollars reads $5.00.
  const locale = languageOf(w) === 'ru' ? 'ru-RU' : 'en-US';
  const amount =
    unit === 'usd'
      ? limit.toLocaleString(locale, { style: 'currency', currency: 'USD' })
      : phrase(w, '{count} tokens', { count: limit.toLocaleString(locale) });
  const day = { day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit' } as const;
  // `h23` keeps the 24-hour clock in English too, with midnight as 00. The time is in the zone of
  // the engine's computer.
  const time = new Date(resetsAt).toLocaleString(locale, { ...day, hourCycle: 'h23' });
  return phrase(w, reasons[scope][period], { limit: amount, time });
}

/** Ends a turn that would spend more than its user wants. One that runs already is left alone. */
export function needWithinCaps({ w, botId }: Turn, isUnattended: boolean): void {
  const cap = findStoppingCap(w, botId, isUnattended);
  if (cap) throw new StoppedByCap(explain(w, cap));
}

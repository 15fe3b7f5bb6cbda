/*
 * Turns trouble with models and spending into incidents. Each function first finds out whether
 * there is anything to tell and returns silently if not. Otherwise it builds a cause that is the
 * same string for the same trouble, together with a text for the user, and passes both to
 * `reportIncident`.
 */
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { nameOf } from '../../homes/routines/reportRun';
import { reportIncident } from '../../homes/threads/incidents';
import { explainFailure, LastingFailure } from '../../reach/models/failures';
import { findModel } from '../../reach/models/providers';
import { describeSpendRules, findStoppingCap, hasDollarCap } from '../../reach/models/spendCaps';
import type { ModelSelection } from '../../wire';
import { sayCap } from '../turn/spending';
import type { Turn } from '../turn/turn';

/** Tells of a model that gives no answers until its user does something. */
export function reportModel(
  { w, botId }: Pick<Turn, 'w' | 'botId'>,
  choice: ModelSelection,
  error: unknown,
): void {
  const failure = explainFailure(error);
  // Other failures are not told from here.
  if (!(failure instanceof LastingFailure)) return;
  // A provider that is no longer found is named by its instance id.
  const place = findModel(w, choice)?.provider.name ?? choice.instanceId;
  const values = {
    place,
    model: choice.model,
    bot: nameOf(w, botId) ?? '',
    reason: { text: failure.message, values: failure.values },
  };
  const text =
    '**{place}** refuses to answer with {model}: {reason}\n\nUntil then {bot} needs another model. You choose it in the field in which you write.';
  // The cause leaves out the model and the bot, so two bots that meet the same refusal at one
  // provider share it.
  reportIncident(w, { cause: `model:${choice.instanceId}:${failure.message}`, text, values });
}

/** Tells once of a model that spends money past every cap in dollars, because its price is unknown. */
export function reportUnpriced({ w, botId }: Turn, { instanceId, model }: ModelSelection): void {
  if (!hasDollarCap(w, botId)) return;
  reportIncident(w, {
    cause: `unpriced:${instanceId}:${model}`,
    text: 'Nobody tells me what **{model}** costs, so your caps in dollars do not hold for it. Caps in tokens do: you set them under “Spending and limits”.',
    values: { model },
    isOnce: true,
  });
}

const used = {
  server: 'All of Tolva has used up its {limit} {period}.',
  bot: '**{bot}** has used up its {limit} {period}.',
};
const periods = { day: 'for today', month: 'for this month' };
const rests = {
  unattended: 'Work that begins by itself rests until {time}.',
  everything: 'Nothing new begins until {time}.',
};

/** Tells once of each spending cap that is used up. */
export function reportCap(w: Workspace, botId: string): void {
  // With `true` the caps are asked as for unattended work, which may stop earlier than work a user
  // is present for.
  const cap = findStoppingCap(w, botId, true);
  if (!cap) return;
  const bot = nameOf(w, botId) ?? '';
  // `{limit}` and `{time}` have to come from `sayCap`, since only the bot and the period are added
  // here.
  const values = { ...sayCap(w, cap), bot, period: phrase(w, periods[cap.period]) };
  const parts = [
    used[cap.scope],
    rests[describeSpendRules(w).stops],
    'You can raise the cap under “Spending and limits”.',
  ];
  // The reset time is part of the cause, so a cap used up again in its next period counts as new:
  // `cap:c1:1000`, then `cap:c1:2000`.
  reportIncident(w, {
    cause: `cap:${cap.id}:${cap.resetsAt}`,
    text: parts.map((part) => phrase(w, part, values)).join(' '),
    isOnce: true,
  });
}

/*
 * Turns trouble with a model or with spending caps into incidents of a workspace. Each function
 * first checks whether there is anything to report and otherwise returns without a trace. It then
 * passes reportIncident a cause, which identifies the problem, and a text with its values.
 */
import { translate } from '../../base/texts/language';
import { formatMarkdown } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { PermanentModelError, toModelError } from '../../integrations/models/modelErrors';
import { findModel } from '../../integrations/models/providers';
import {
  describeSpendRules,
  findBlockingCap,
  hasDollarCap,
} from '../../integrations/models/spendCaps';
import type { ModelSelection } from '../../wire';
import { findBotName } from '../../workspaces/routines/reportRun';
import { reportIncident } from '../../workspaces/threads/incidents';
import { formatCap } from '../turn/requireWithinCaps';
import type { Turn } from '../turn/turn';

/** Reports a model that fails until the user changes something, such as its key. */
export function reportModelFailure(
  { w, botId }: Pick<Turn, 'w' | 'botId'>,
  choice: ModelSelection,
  error: unknown,
): void {
  // Any thrown value is first converted to a model error, so one check can sort out failures that
  // are not permanent.
  const failure = toModelError(error);
  if (!(failure instanceof PermanentModelError)) return;
  // A model that can no longer be found has no provider name, so the id of its instance is shown
  // instead.
  const provider = findModel(w, choice)?.provider.name ?? choice.instanceId;
  const values = {
    place: provider,
    model: choice.model,
    bot: findBotName(w, botId) ?? '',
    reason: { text: failure.message, values: failure.values },
  };
  const text =
    '**{place}** cannot answer with {model}: {reason}\n\nUntil this is fixed, {bot} needs another model. You can choose one in the message field.';
  // The cause leaves out the model. Two models of one instance that fail with the same message
  // therefore share a cause.
  reportIncident(w, { cause: `model:${choice.instanceId}:${failure.message}`, text, values });
}

/** Reports once that a model has no known price, so caps in dollars do not apply to it. */
export function reportUnpriced({ w, botId }: Turn, { instanceId, model }: ModelSelection): void {
  if (!hasDollarCap(w, botId)) return;
  reportIncident(w, {
    cause: `unpriced:${instanceId}:${model}`,
    text: "I don't know what **{model}** costs, so your caps in dollars don't apply to it. Caps in tokens do: you can set them under “Spending and limits”.",
    values: { model },
    isOnce: true,
  });
}

const capReachedTexts = {
  server: 'All of Tolva has used up its {limit} {period}.',
  bot: '**{bot}** has used up its {limit} {period}.',
};
const periods = { day: 'for today', month: 'for this month' };
const pauseTexts = {
  unattended: 'Automatic work is paused until {time}.',
  everything: 'Nothing new will start until {time}.',
};

/** Reports each spending cap once when it is used up. */
export function reportCap(w: Workspace, botId: string): void {
  const cap = findBlockingCap(w, botId, true);
  if (!cap) return;
  const bot = findBotName(w, botId) ?? '';
  // The limit and the time in the templates come from formatCap, while the period is translated
  // here because it is inserted as a finished phrase.
  const values = { ...formatCap(w, cap), bot, period: translate(w, periods[cap.period]) };
  const parts = [
    capReachedTexts[cap.scope],
    pauseTexts[describeSpendRules(w).stops],
    'You can raise the cap under “Spending and limits”.',
  ];
  // The reset time is part of the cause, so a cap that is used up again in its next period counts
  // as a new incident.
  reportIncident(w, {
    cause: `cap:${cap.id}:${cap.resetsAt}`,
    text: parts.map((part) => formatMarkdown(w, { text: part, values })).join(' '),
    isOnce: true,
  });
}

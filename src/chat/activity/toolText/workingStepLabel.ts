import { currentLanguage, type Language } from '../../../i18n/translate';
import type { ToolStep } from '../../../shell/engineState/types';
import { fallbackLabel, humanizeStepTitle } from './humanizeStepTitle';
import { redactActivityText } from './maskActivitySecrets';
import { sanitizeToolName } from './sanitizeToolName';

const leadingName = /^\s*([\w.:-]{2,48})\s*[·:—\s-]\s*\S/;

/**
 * Returns a label for a running step. It uses only the tool's name, because the arguments may
 * contain private data.
 */
export function workingStepLabel(
  step: Pick<ToolStep, 'title'> | string,
  language: Language = currentLanguage(),
): string {
  const title = typeof step === 'string' ? step : step.title;
  const name = leadingName.exec(title)?.[1];
  const candidate = name ? redactActivityText(name, 48) : redactActivityText(title, 60);
  const tool = sanitizeToolName(candidate);
  const label = tool === 'tool' ? tool : humanizeStepTitle(tool, language);
  return label === 'tool' ? fallbackLabel(language) : label;
}

const toolCallPattern = /^[\w.-]+(?: ·|:|$)/;

/**
 * Returns a label for the current activity, which the engine reports either as text or as a tool
 * call.
 */
export const activityLabel = (activity: string): string =>
  toolCallPattern.test(activity) ? workingStepLabel(activity) : activity;

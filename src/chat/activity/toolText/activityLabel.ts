import { workingStepLabel } from './workingStepLabel';

const toolCallPattern = /^[\w.-]+(?: ·|:|$)/;

/**
 * Returns a label for the current activity, which the engine reports either as text or as a tool
 * call.
 */
export const activityLabel = (activity: string): string =>
  toolCallPattern.test(activity) ? workingStepLabel(activity) : activity;

import { workingStepLabel } from './workingStepLabel';

const toolCall = /^[\w.-]+(?: ·|:|$)/;

/** What a bot does right now. The engine tells it in words, or as the call of a tool. */
export const activityLabel = (activity: string): string =>
  toolCall.test(activity) ? workingStepLabel(activity) : activity;

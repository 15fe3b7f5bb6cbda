import type { Message } from '../../engine/records/types';
import type { ToolStep } from '../../shell/engineState/types';

/** The newest message with a screenshot of the bot. */
export const lastScreenMessage = (messages: Message[]): Message | undefined =>
  messages.findLast(({ kind }) => kind === 'screen');

const screenToolPattern = /browser|computer|screen|браузер/i;

/** Returns the running tool step that uses the bot's screen. */
export const findScreenStep = (steps: ToolStep[]): ToolStep | undefined =>
  steps.find(
    ({ status, title, detail = '' }) =>
      status === 'running' && screenToolPattern.test(`${title} ${detail}`),
  );

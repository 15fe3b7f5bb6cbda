import type { Message } from '../../engine/records/types';
import type { ToolStep } from '../../shell/engineState/types';

/** The newest picture that the bot has shown of its screen. */
export const lastScreenMessage = (messages: Message[]): Message | undefined =>
  messages.findLast(({ kind }) => kind === 'screen');

const onScreen = /browser|computer|screen|браузер/i;

/** The running step that can be watched on the bot's screen. */
export const stepOnScreen = (steps: ToolStep[]): ToolStep | undefined =>
  steps.find(
    ({ status, title, detail = '' }) => status === 'running' && onScreen.test(`${title} ${detail}`),
  );

import { createHash } from 'node:crypto';
import { ModelError } from '../../integrations/models/modelErrors';
import type { ToolCall } from '../../wire';

/** The number of repeated steps after which the model is warned, and after which its turn ends. */
const WARN_AFTER = 2;
const STOP_AFTER = 5;
/** Older steps may no longer be in the context window, so it is fine to repeat them. */
const HISTORY_SIZE = 20;

/** Detects a bot that repeats the same tool calls with the same results. */
export class LoopGuard {
  private readonly history: string[] = [];
  private repeats = 0;
  private isWarned = false;

  record({ name, input }: ToolCall, result: string): void {
    const step = createHash('sha1')
      .update(JSON.stringify([name, input, result]))
      .digest('hex');
    const isNew = !this.history.includes(step);
    this.history.push(step);
    if (this.history.length > HISTORY_SIZE) this.history.shift();
    this.repeats = isNew ? 0 : this.repeats + 1;
    if (isNew) this.isWarned = false;
  }

  /**
   * Returns the warning for the next request, if one is due. Throws if the model has ignored it.
   */
  getWarnings(): string[] {
    if (this.repeats < WARN_AFTER) return [];
    if (this.isWarned && this.repeats >= STOP_AFTER) {
      throw new ModelError('The bot kept repeating the same steps, so I stopped it.');
    }
    this.isWarned = true;
    return [
      'Your last calls were the same as before, and so were their results. Do something else, or tell the user where things stand.',
    ];
  }
}

import { createHash } from 'node:crypto';
import { ModelFailure } from '../../reach/models/failures';
import type { ToolCall } from '../../wire';

/** So many steps that bring nothing new are told to the model, and so many end its turn. */
const TOLD_AFTER = 2;
const ENDS_AFTER = 5;
/** What lies further back may have left the conversation, and is rightly read again. */
const REMEMBERS = 20;

/** Notices a bot that does the same again and again, and gets the same each time. */
export class Circles {
  private readonly last: string[] = [];
  private inVain = 0;
  private isTold = false;

  note({ name, input }: ToolCall, result: string): void {
    const step = createHash('sha1')
      .update(JSON.stringify([name, input, result]))
      .digest('hex');
    const isNew = !this.last.includes(step);
    this.last.push(step);
    if (this.last.length > REMEMBERS) this.last.shift();
    this.inVain = isNew ? 0 : this.inVain + 1;
    if (isNew) this.isTold = false;
  }

  /** What the model must hear before it goes on. One that has heard it and does not listen is stopped. */
  warn(): string[] {
    if (this.inVain < TOLD_AFTER) return [];
    if (this.isTold && this.inVain >= ENDS_AFTER) {
      throw new ModelFailure('The bot ran in circles with its tools, so I stopped it.');
    }
    this.isTold = true;
    return [
      'Your last calls were the same as before, and so were their results. Do something else, or tell the user how it stands.',
    ];
  }
}

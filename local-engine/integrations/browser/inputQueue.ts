import type { CDPSession } from 'playwright-core';
import type { PersonInput } from './personInput';

const isMove = ({ method, fields }: PersonInput): boolean =>
  method === 'Input.dispatchMouseEvent' && fields.type === 'mouseMoved';

/**
 * Sends a person's input to a page in order, without waiting until the page has handled it. Of
 * several mouse moves in a row only the latest is sent.
 */
export class InputQueue {
  private pendingMove: PersonInput | null = null;
  private isSendingMove = false;

  constructor(private readonly session: CDPSession) {}

  send(input: PersonInput): void {
    if (isMove(input)) {
      this.pendingMove = input;
      if (!this.isSendingMove) this.sendMove();
      return;
    }
    this.sendMove();
    this.session.send(input.method, input.fields).catch(() => {});
  }

  private sendMove(): void {
    const { pendingMove } = this;
    if (!pendingMove) return;
    this.pendingMove = null;
    this.isSendingMove = true;
    const next = () => {
      this.isSendingMove = false;
      this.sendMove();
    };
    this.session.send(pendingMove.method, pendingMove.fields).then(next, next);
  }
}

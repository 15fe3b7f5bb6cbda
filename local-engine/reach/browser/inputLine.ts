import type { CDPSession } from 'playwright-core';
import type { PersonInput } from './personInput';

const isMove = ({ method, fields }: PersonInput): boolean =>
  method === 'Input.dispatchMouseEvent' && fields.type === 'mouseMoved';

/** Sends input to a page in its order, without waiting for what the page does with it. Of many moves
 * in a row only the latest counts. */
export class InputLine {
  private move: PersonInput | null = null;
  private isMoving = false;

  constructor(private readonly session: CDPSession) {}

  send(input: PersonInput): void {
    if (isMove(input)) {
      this.move = input;
      if (!this.isMoving) this.sendMove();
      return;
    }
    this.sendMove();
    this.session.send(input.method, input.fields).catch(() => {});
  }

  private sendMove(): void {
    const { move } = this;
    if (!move) return;
    this.move = null;
    this.isMoving = true;
    const next = () => {
      this.isMoving = false;
      this.sendMove();
    };
    this.session.send(move.method, move.fields).then(next, next);
  }
}

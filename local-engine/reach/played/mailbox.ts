import { appendFileSync } from 'node:fs';

interface Letter {
  to: string;
  subject: string;
  text: string;
}

/** Stands in for a mail service. Letters go to the terminal that runs the engine, or in tests into
 * a file, and nowhere else: they hold codes. */
export class Mailbox {
  constructor(private readonly file?: string) {}

  send(letter: Letter): void {
    if (this.file) appendFileSync(this.file, `${JSON.stringify(letter)}\n`, { mode: 0o600 });
    else console.log(`Practice mail to ${letter.to}: ${letter.subject}\n  ${letter.text}`);
  }
}

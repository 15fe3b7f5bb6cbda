export interface Letter {
  to: string;
  subject: string;
  text: string;
}

const MAX_LETTERS = 50;

/** Stands in for a mail service: letters go to the terminal that runs the engine, and nowhere else. */
export class Mailbox {
  readonly letters: Letter[] = [];

  send(letter: Letter): void {
    this.letters.push(letter);
    this.letters.splice(0, this.letters.length - MAX_LETTERS);
    console.log(`Practice mail to ${letter.to}: ${letter.subject}\n  ${letter.text}`);
  }
}

/** What a check gives: the cleaned values, or one message for the card. */
export type Outcome<Values> = ({ ok: true } & Values) | Failure;

interface Failure {
  ok: false;
  error: string;
}

export const refuse = (error: string): Failure => ({ ok: false, error });

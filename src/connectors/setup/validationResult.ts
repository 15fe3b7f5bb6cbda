/** The cleaned values, or an error message for the card. */
export type ValidationResult<Values> = ({ ok: true } & Values) | Failure;

interface Failure {
  ok: false;
  error: string;
}

export const fail = (error: string): Failure => ({ ok: false, error });

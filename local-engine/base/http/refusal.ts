/** Why the engine did not do what was asked, in a sentence that a screen may show. Routes throw it
 * from any depth; the server turns it into the answer. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly field?: string,
  ) {
    super(message);
  }

  toBody(): Record<string, unknown> {
    return { error: this.message, code: this.code, ...(this.field && { field: this.field }) };
  }
}

/** A body that no screen sends: a field is missing or has the wrong form. */
export class BadInput extends Refusal {
  constructor(field: string, problem: string) {
    super(400, 'bad_request', `"${field}" ${problem}.`, field);
  }

  override toBody(): Record<string, unknown> {
    return { error: { message: this.message }, code: this.code, field: this.field };
  }
}

export const notFound = (what: string): Refusal =>
  new Refusal(404, `${what}_not_found`, `This ${what} does not exist.`);

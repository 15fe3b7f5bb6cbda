/**
 * An error response whose message a screen may show. Routes throw it from any depth, and the
 * server turns it into the response.
 */
export class ApiError extends Error {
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

/**
 * The error for an invalid request, for example with a missing field. The client itself never
 * sends such requests.
 */
export class BadInput extends ApiError {
  constructor(field: string, problem: string) {
    super(400, 'bad_request', `"${field}" ${problem}.`, field);
  }

  override toBody(): Record<string, unknown> {
    return { error: { message: this.message }, code: this.code, field: this.field };
  }
}

export const notFound = (what: string): ApiError =>
  new ApiError(404, `${what}_not_found`, `This ${what} does not exist.`);

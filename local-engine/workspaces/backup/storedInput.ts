import { CorrectingInput, type Fields, type Input } from '../../base/http/input';

/**
 * The fields of a record in a backup, which are read by the same functions as those of a request.
 * Only a value of the wrong type is refused. Texts stay as they are, because earlier versions had
 * other limits.
 */
export class StoredInput extends CorrectingInput {
  constructor(
    fields: Fields,
    private readonly onCorrection: () => void,
    path = '',
  ) {
    super(fields, path);
  }

  override has(field: string): boolean {
    return this.find(field) !== undefined;
  }

  override optionalText(field: string): string | undefined {
    return super.optionalText(field, { max: Number.POSITIVE_INFINITY, mayBeBlank: true });
  }

  override oneOf<Choice extends string>(field: string, choices: readonly Choice[]): Choice {
    const [first] = choices;
    return this.optionalOneOf(field, choices) ?? this.correct(field, '', first as Choice);
  }

  override optionalRecord(field: string): Input | undefined {
    this.removeNull(field);
    return super.optionalRecord(field);
  }

  override texts(field: string): string[] {
    return this.list(field).map((value) => {
      if (typeof value !== 'string') throw this.bad(field, 'must contain only texts');
      return value;
    });
  }

  override correct<Value>(field: string, problem: string, valid: Value): Value {
    this.onCorrection();
    return super.correct(field, problem, valid);
  }

  protected override open(fields: Fields, path: string): Input {
    return new StoredInput(fields, this.onCorrection, path);
  }

  /** A missing list counts as an empty one. Store the result where the engine needs the list. */
  protected override list(field: string): unknown[] {
    this.removeNull(field);
    return this.has(field) ? super.list(field, Number.POSITIVE_INFINITY) : [];
  }

  /** The engine expects an object, a list or nothing, and would read the fields of null. */
  private removeNull(field: string): void {
    if (this.isNull(field)) delete this.fields[field];
  }
}

/** What the user has changed in a form, and the saved values that these fields had before. */
export interface FormEdits<Form> {
  before: Partial<Form>;
  typed: Partial<Form>;
}

/** Fields that describe one thing together, such as a provider and its model. */
export type FieldGroups<Form> = readonly (readonly (keyof Form)[])[];

const isSame = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

const fieldsOf = <Form extends object>(form: Partial<Form>) => Object.keys(form) as (keyof Form)[];

const groupOf = <Form>(field: keyof Form, groups: FieldGroups<Form>): readonly (keyof Form)[] =>
  groups.find((group) => group.includes(field)) ?? [field];

export const isEdited = <Form extends object>({ before, typed }: FormEdits<Form>): boolean =>
  fieldsOf(typed).some((field) => !isSame(before[field], typed[field]));

/** Adds a change of the user. With one field of a group, the user has decided on all of them. */
export function changeForm<Form extends object>(
  saved: Form,
  edits: FormEdits<Form>,
  change: Partial<Form>,
  groups: FieldGroups<Form> = [],
): FormEdits<Form> {
  const shown = mergeForm(saved, edits, groups);
  const [before, typed] = [{ ...edits.before }, { ...edits.typed }];
  for (const field of fieldsOf(change).flatMap((changed) => groupOf(changed, groups))) {
    // A field that the user changes further still began with the values of that time.
    if (isSame(before[field], typed[field])) before[field] = saved[field];
    typed[field] = shown[field];
  }
  return { before, typed: { ...typed, ...change } };
}

/**
 * Returns the saved values with the user's changes. Fields that the user has not changed have the
 * saved value, even if it has changed since.
 */
export function mergeForm<Form extends object>(
  saved: Form,
  { before, typed }: FormEdits<Form>,
  groups: FieldGroups<Form> = [],
): Form {
  const isChanged = (field: keyof Form) => !isSame(before[field], typed[field]);
  const own = fieldsOf(typed).filter((field) => groupOf(field, groups).some(isChanged));
  return { ...saved, ...Object.fromEntries(own.map((field) => [field, typed[field]])) };
}

const trim = (value: unknown) => (typeof value === 'string' ? value.trim() : value);

/** Whether the field was changed both by the user and elsewhere, and not to the same value. */
export function isContested<Form extends object>(
  saved: Form,
  { before, typed }: FormEdits<Form>,
  field: keyof Form,
): boolean {
  const [old, own, current] = [before[field], typed[field], saved[field]].map(trim);
  return field in typed && !isSame(own, old) && !isSame(current, old) && !isSame(own, current);
}

/**
 * Returns the edits that are left after saving: what was typed during the request. `sent` are the
 * saved values, and `sentEdits` the edits that they contain.
 */
export function removeSaved<Form extends object>(
  { typed }: FormEdits<Form>,
  sentEdits: FormEdits<Form>,
  sent: Form,
): FormEdits<Form> {
  const left = fieldsOf(typed).filter((field) => !isSame(typed[field], sentEdits.typed[field]));
  const pick = (values: Partial<Form>) =>
    Object.fromEntries(left.map((field) => [field, values[field]])) as Partial<Form>;
  return { before: pick(sent), typed: pick(typed) };
}

/** Applies the items that the user has added to and removed from a list to the saved list. */
export function mergeList(
  saved: readonly string[],
  before: readonly string[],
  typed: readonly string[],
): string[] {
  // The user may also have changed the order.
  if (isSame(saved, before)) return [...typed];
  return [
    ...saved.filter((item) => typed.includes(item) || !before.includes(item)),
    ...typed.filter((item) => !before.includes(item) && !saved.includes(item)),
  ];
}

type TextsOf<Fields> = {
  [Name in keyof Fields]: string extends Fields[Name] ? Name : never;
}[keyof Fields];

/** Ties each text field of a form to its text among the fields that the form keeps. */
export const bindText =
  <Fields extends object>(fields: Fields, setFields: (fill: (last: Fields) => Fields) => void) =>
  (name: TextsOf<Fields>) => ({
    value: fields[name] as string,
    onChange: ({ target }: { target: { value: string } }) =>
      setFields((last) => ({ ...last, [name]: target.value })),
  });

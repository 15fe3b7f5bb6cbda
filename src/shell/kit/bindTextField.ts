type TextFieldNames<Fields> = {
  [Name in keyof Fields]: string extends Fields[Name] ? Name : never;
}[keyof Fields];

/** Returns the `value` and `onChange` props that connect a text field to the state of its form. */
export const bindTextField =
  <Fields extends object>(fields: Fields, setFields: (update: (last: Fields) => Fields) => void) =>
  (name: TextFieldNames<Fields>) => ({
    value: fields[name] as string,
    onChange: ({ target }: { target: { value: string } }) =>
      setFields((last) => ({ ...last, [name]: target.value })),
  });

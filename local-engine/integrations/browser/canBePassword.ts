/** A page could ask for any other text in a field for passwords, to hide it from the user. */
export const canBePassword = (text: string): boolean =>
  /^(?=.{1,64}$)[^ ]+(?: [^ ]+){0,3}$/.test(text);

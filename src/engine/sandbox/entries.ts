/** What the user has entered into the fields of an app, by the selectors of these. */
export type Entries = Record<string, string | boolean>;

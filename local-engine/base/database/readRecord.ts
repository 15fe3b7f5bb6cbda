import { asFields, type Fields } from '../http/input';

/** Reads a stored record. One that is damaged counts as empty. */
export function readRecord(text: string): Fields {
  try {
    return asFields(JSON.parse(text));
  } catch {
    return {};
  }
}

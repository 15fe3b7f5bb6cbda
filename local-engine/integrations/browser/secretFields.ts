import type { Frame, Locator } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';
import { evaluateIsolated } from './evaluateIsolated';
import type { Entry, FieldEntry } from './page/fillFields';
import type { FieldPlace } from './page/textFields';

const OPTIONS = { timeout: scaleTimeout(5000) };

/** Returns false if the field does not take the text, or not in this way. */
export const fillElement = (
  field: Locator,
  entry: FieldEntry,
  options: { timeout: number },
): Promise<boolean> =>
  evaluateIsolated(
    field,
    (element, given, page) => page.fillElement(element, given),
    entry,
    options,
  );

export const findFieldPlace = (field: Locator): Promise<FieldPlace> =>
  evaluateIsolated(field, (element, _, page) => page.findFieldPlace(element), null, OPTIONS);

/** Returns the first match that can be used, or null. */
async function findField(frame: Frame, selector: string): Promise<Locator | null> {
  const field = frame.locator(selector).first();
  return (await field.count()) > 0 ? field.and(frame.locator(':enabled')) : null;
}

/** Fills the first field that matches. Returns false if there is none or if the page has changed. */
export async function fillField(
  frame: Frame,
  selector: string,
  entry: FieldEntry,
): Promise<boolean> {
  const field = await findField(frame, selector);
  return field !== null && fillElement(field, entry, OPTIONS);
}

/** Types a one-time code, for which some sites have a separate field for each digit. */
export async function typeCode(
  frame: Frame,
  selector: string,
  { text, origin }: Entry,
): Promise<boolean> {
  const field = await findField(frame, selector);
  if (!field) return false;
  for (const [index, digit] of [...text].entries()) {
    const entry = { text: digit, origin, isFirst: index === 0 };
    const isTyped = await evaluateIsolated(
      field,
      (first, digitEntry, page) => page.typeDigit(first, digitEntry),
      entry,
      OPTIONS,
    );
    if (!isTyped) return false;
  }
  return true;
}

export const listButtonsBefore = (pressed: Locator): Promise<string[] | null> =>
  evaluateIsolated(pressed, (element, _, page) => page.listButtonsBefore(element), null, OPTIONS);

/** Whether a model may not read what a field holds, also while the page shows it. */
export const isSecretField = (field: Locator, timeout: number): Promise<boolean> =>
  evaluateIsolated(field, (element, _, page) => page.isSecretField(element), null, { timeout });

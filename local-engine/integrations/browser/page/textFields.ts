import { findLabels, isButton } from './controls';
import { isInside, listAll } from './dom';
import { getValue, isText } from './fields';

/** Where a field for a text stands. */
export interface FieldPlace {
  /** Its number among those that the page shows. */
  index: number;
  /** Whether the one before it belongs to the same form. */
  hasNeighbour: boolean;
  /** The labels of the buttons between it and the next one. */
  buttons: string[];
}

const listParts = (): HTMLInputElement[] =>
  listAll('input:not([type=hidden]), textarea, button, [role=button]').filter((one) =>
    one.checkVisibility({ visibilityProperty: true }),
  ) as HTMLInputElement[];

const isTextField = (one: HTMLInputElement): boolean => !isButton(one) && isText(one);

export function findFieldPlace(field: Element): FieldPlace {
  const parts = listParts();
  const texts = parts.filter(isTextField);
  const index = texts.indexOf(field as HTMLInputElement);
  const next = texts[index + 1];
  const following = parts.slice(parts.indexOf(field as HTMLInputElement) + 1);
  return {
    index,
    hasNeighbour: texts[index - 1]?.form === (field as HTMLInputElement).form,
    buttons: following
      .slice(0, next && following.indexOf(next))
      .filter(isButton)
      .flatMap(findLabels),
  };
}

/**
 * Returns the labels of the buttons between a button and the text field before it, or null if nothing is
 * filled in there. Enter is pressed in the field itself.
 */
export function listButtonsBefore(pressed: Element): string[] | null {
  const parts = listParts();
  const at = parts.findIndex((one) => isInside(pressed, one));
  const field = parts.findLastIndex((one, index) => index <= at && isTextField(one));
  if (field < 0 || getValue(parts[field] as HTMLInputElement) === '') return null;
  return parts
    .slice(field + 1, at)
    .filter(isButton)
    .flatMap(findLabels);
}

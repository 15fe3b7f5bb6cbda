import { findLabels, isButton } from './controls';
import { listAll } from './dom';
import { isText } from './fields';

/** Where a field for a text stands. */
export interface FieldPlace {
  /** Its number among those that the page shows. */
  index: number;
  /** Whether the one before it belongs to the same form. */
  hasNeighbour: boolean;
  /** The labels of the buttons between it and the next one. */
  buttons: string[];
}

export function findFieldPlace(field: Element): FieldPlace {
  const parts = listAll('input:not([type=hidden]), textarea, button, [role=button]').filter((one) =>
    one.checkVisibility({ visibilityProperty: true }),
  ) as HTMLInputElement[];
  const texts = parts.filter((one) => !isButton(one) && isText(one));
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

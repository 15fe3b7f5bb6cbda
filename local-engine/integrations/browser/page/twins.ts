import { controls, isButton } from './controls';
import { getText, listAll, listBoxes } from './dom';
import { getOwnName } from './fields';

/** A control with the boxes around it, the nearest first. */
export interface Twin {
  control: Element;
  boxes: Element[];
}

const getKey = (one: Element): string => {
  const name = isButton(one) ? getText(one) || one.ariaLabel : getOwnName(one as HTMLInputElement);
  return `${one.localName} ${name}`;
};

function groupControls(): Map<string, Twin[]> {
  const groups = new Map<string, Twin[]>();
  for (const control of listAll(controls)) {
    if (!control.checkVisibility()) continue;
    const key = getKey(control);
    const group = groups.get(key) ?? [];
    group.push({ control, boxes: listBoxes(control) });
    groups.set(key, group);
  }
  return groups;
}

/** Finds the controls that are called the same, such as "Delete" of each letter. */
export class Twins {
  private groups: Map<string, Twin[]> | undefined;

  list(control: Element): Twin[] {
    if (!control.matches(controls)) return [];
    this.groups ??= groupControls();
    return (this.groups.get(getKey(control)) ?? []).filter((one) => one.control !== control);
  }
}

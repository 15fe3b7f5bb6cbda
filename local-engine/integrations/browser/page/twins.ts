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

/** Finds the controls that are called the same, such as "Delete" of each letter. */
export class Twins {
  private readonly groups = new Map<string, Twin[]>();

  constructor() {
    for (const control of listAll(controls)) {
      if (!control.checkVisibility()) continue;
      const key = getKey(control);
      const group = this.groups.get(key) ?? [];
      group.push({ control, boxes: listBoxes(control) });
      this.groups.set(key, group);
    }
  }

  list(control: Element): Twin[] {
    const group = control.matches(controls) ? this.groups.get(getKey(control)) : [];
    return (group ?? []).filter((one) => one.control !== control);
  }
}

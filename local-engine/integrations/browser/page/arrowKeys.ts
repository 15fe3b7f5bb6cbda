import { getOptionName } from './controls';
import { listAll } from './dom';
import { getOwnName } from './fields';

const radios = ':is([type=radio], [role=radio]):not(:disabled, [aria-disabled=true])';

/** Only the page knows what an arrow key chooses in these. */
const drawn = ':is([role=combobox], [role=listbox], [role=slider], [role=spinbutton]):not(input)';

/**
 * Returns what an arrow key would choose in a list or among radio buttons, else an empty text. Of a list
 * that the page draws, it is the name.
 */
export function findArrowChoice(field: Element, key: string): string {
  const step = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[key];
  if (!step) return '';
  if (field.matches(drawn)) return getOwnName(field as HTMLInputElement);
  if (field instanceof HTMLSelectElement) {
    const options = [...field.options].map((one, index) => ({ one, index }));
    const next = (step > 0 ? options : options.reverse()).find(
      ({ one, index }) =>
        (index - field.selectedIndex) * step > 0 && one.matches(':enabled:not([hidden])'),
    );
    return next ? getOptionName(next.one) : '';
  }
  if (!field.matches(radios)) return '';
  const { name, form } = field as HTMLInputElement;
  // What a page draws itself has no name, but stands in a group.
  const group = (listAll(radios) as HTMLInputElement[]).filter((one) =>
    name
      ? one.name === name && one.form === form
      : one.closest('[role=radiogroup]') === field.closest('[role=radiogroup]'),
  );
  const next = group.at((group.indexOf(field as HTMLInputElement) + step) % group.length);
  return next ? getOwnName(next) : '';
}

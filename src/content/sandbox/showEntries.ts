import type { Entries } from '../../engine/sandbox/entries';

const find = (page: Document, selector: string): Element | null => {
  try {
    return page.querySelector(selector);
  } catch {
    return null;
  }
};

/** Writes into a page that never runs what was entered into it while it ran. */
export function showEntries(page: Document, entries: Entries): void {
  const ticks = [...page.querySelectorAll<HTMLInputElement>('[type=checkbox], [type=radio]')];
  for (const [selector, value] of Object.entries(entries)) {
    const field = find(page, selector);
    if (field?.localName === 'textarea') field.textContent = String(value);
    else if (field?.localName === 'select') {
      for (const option of field.querySelectorAll('option')) {
        option.toggleAttribute('selected', option.value === value);
      }
    } else if (field?.localName === 'input') {
      if (typeof value === 'string') field.setAttribute('value', value);
      else (field as HTMLInputElement).checked = value;
    }
  }
  // Only now, as one choice takes away another.
  for (const tick of ticks) tick.toggleAttribute('checked', tick.checked);
}

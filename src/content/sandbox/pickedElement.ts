import { collapse } from './measures';

/** An element of an app that the user pointed at. */
export interface PickedElement {
  selector: string;
  tag: string;
  text: string;
  outerHtml: string;
}

/** The short label of a picked element on its chip. */
export function pickedChipLabel({ tag, text }: PickedElement, length = 40): string {
  const words = collapse(text);
  if (!words) return `<${tag}>`;
  const end = words.length > length ? '…' : '';
  return `<${tag}> «${words.slice(0, length)}${end}»`;
}

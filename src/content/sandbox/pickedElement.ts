import { collapseWhitespace } from '../../engine/collapseWhitespace';

/** An element of an app that the user has picked. */
export interface PickedElement {
  selector: string;
  tag: string;
  text: string;
  outerHtml: string;
}

/** Returns a short label for the chip of a picked element. */
export function pickedChipLabel({ tag, text }: PickedElement, length = 40): string {
  const words = collapseWhitespace(text);
  if (!words) return `<${tag}>`;
  const end = words.length > length ? '…' : '';
  return `<${tag}> «${words.slice(0, length)}${end}»`;
}

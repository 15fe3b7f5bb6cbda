import { amount, currency, has, number } from './amounts';

/** Stands before cents that are written as small digits, without a point. */
const centsMark = '\uE000';
/** Stands where the frame was that the reader has begun with. */
export const frameMark = '\uE001';

function listChildren(node: Node): Node[] {
  // A field with the name "childNodes" hides this property of its form.
  const children: NodeList = Reflect.get(Node.prototype, 'childNodes', node);
  if (node instanceof HTMLSlotElement && node.assignedNodes().length > 0)
    return node.assignedNodes();
  const shown = node instanceof HTMLFormElement ? null : (node as Element).shadowRoot?.childNodes;
  return [...(shown ?? children)];
}

/** Reads what a page shows, with a line for each block and each control. */
export class LineReader {
  private readonly texts = new Map<Node, string>();

  constructor(
    private readonly start: Element,
    private readonly leftOut = new Set<Node>(),
  ) {}

  list(node: Node): string[] {
    const lines: string[] = [];
    const text = this.getText(node)
      .replace(/(?<=\d)\uE000/g, '.')
      .replaceAll(centsMark, '');
    for (const part of text.split('\n')) {
      const line = part.trim().replace(/\s+/g, ' ');
      const last = lines.at(-1) ?? '';
      // Some pages put the number and its currency into boxes of their own.
      const isSplit =
        (has(last, number) && has(line, currency)) || (has(last, currency) && has(line, number));
      if (isSplit) lines[lines.length - 1] = `${last} ${line}`;
      else if (line) lines.push(line);
    }
    return lines;
  }

  private getText(node: Node): string {
    const text = this.texts.get(node) ?? this.readText(node);
    this.texts.set(node, text);
    return text;
  }

  private readText(node: Node): string {
    if (node instanceof Text) return node.data.replace(/\s+/g, ' ');
    if (!(node instanceof Element) || this.leftOut.has(node)) return '';
    const style = getComputedStyle(node);
    const { display, visibility, fontSize, verticalAlign } = style;
    if (display === 'none') return '';
    if (node === this.start && node instanceof HTMLIFrameElement) return `\n${frameMark}\n`;
    if (node instanceof HTMLInputElement)
      return /^(text|number|tel|submit|button)$/.test(node.type) ? `\n${node.value}\n` : '';
    const children = node instanceof HTMLSelectElement ? [...node.selectedOptions] : null;
    const ownText = (children ?? listChildren(node))
      .map((child) =>
        child instanceof Text && visibility !== 'visible' ? '' : this.getText(child),
      )
      .join('');
    if (node instanceof HTMLFormElement) return `\n${ownText}\n`;
    const isChosen =
      node instanceof HTMLLabelElement
        ? (node.control as HTMLInputElement | null)?.checked
        : node.matches('[aria-checked=true], [aria-pressed=true], [aria-selected=true]');
    const text = isChosen
      ? ownText.replace(amount, (one) => `${one.replace(' ✓', '')} ✓`)
      : ownText;
    if (node.matches('br, label, a, button, input, [role=button]')) return `\n${text}\n`;
    const outerSize = node.parentElement && getComputedStyle(node.parentElement).fontSize;
    const isRaised =
      verticalAlign === 'super' || parseFloat(fontSize) < parseFloat(outerSize ?? '');
    if (isRaised && /^\d\d$/.test(text)) return centsMark + text;
    // An earlier price.
    if (style.textDecorationLine.includes('line-through')) return ` (${text}) `;
    if (display === 'table-cell') return ` ${text} `;
    return /^(inline|contents)/.test(display) ? text : `\n${text}\n`;
  }
}

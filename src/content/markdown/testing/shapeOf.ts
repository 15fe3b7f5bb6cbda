const edges = /(?:UL|OL[^>]*|LI|BLOCKQUOTE|PRE|HR|TABLE|TR|TH|TD|H)/.source;

const isWeb = (address: string | null) => /^(?:https?:\/\/|mailto:)\S+$/i.test(address ?? '');

function writeLink(address: string | null, words: string): string {
  // A bare address is a link here, and in plain CommonMark it is not.
  return isWeb(address) && !/^https?:|@/.test(words) ? `<A ${address}>${words}</A>` : words;
}

function write(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return (node.textContent ?? '').replace(/\s+/g, ' ');
  if (!(node instanceof Element)) return '';
  const code = node.matches('[data-code-block-seq59], pre') && node.querySelector('code');
  if (code) return `<PRE>${code.textContent?.replace(/\n$/, '')}</PRE>`;
  const inner = () => [...node.childNodes].map(write).join('');
  const { tagName } = node;
  if (tagName === 'IMG') {
    return writeLink(node.getAttribute('src'), `🖼 ${node.getAttribute('alt')}`).replace(/^🖼 /, '');
  }
  if (tagName === 'A') return writeLink(node.getAttribute('href'), inner());
  if (tagName === 'INPUT') return node.hasAttribute('checked') ? '[x] ' : '[ ] ';
  if (tagName === 'P') return `¶${inner().trim()}¶`;
  if (tagName === 'BR' || tagName === 'HR') return `<${tagName}>`;
  if (tagName === 'OL') return `<OL ${node.getAttribute('start') ?? 1}>${inner()}</OL>`;
  // A heading of a message stands below those of the page.
  if (/^H\d$/.test(tagName)) return `<H>${inner()}</H>`;
  const isTold = /^(?:EM|STRONG|DEL|CODE|UL|LI|BLOCKQUOTE|TABLE|TR|TH|TD)$/.test(tagName);
  return isTold ? `<${tagName}>${inner()}</${tagName}>` : inner();
}

/** What readers see of a page: its words, and what each of them is. */
export const shapeOf = (page: Element): string =>
  write(page)
    .replace(new RegExp(`[\\s¶]*(</?(?:${edges}|BR)>)[\\s¶]*`, 'g'), '$1')
    .replace(/¶[\s¶]*/g, '¶')
    .replace(/^[¶\s]+|[¶\s]+$/g, '');

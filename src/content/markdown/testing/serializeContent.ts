const blockTags = /(?:UL|OL[^>]*|LI|BLOCKQUOTE|PRE|HR|TABLE|TR|TH|TD|H)/.source;

const isWeb = (address: string | null) => /^(?:https?:\/\/|mailto:)\S+$/i.test(address ?? '');

function serializeLink(address: string | null, words: string): string {
  // Messages turn bare URLs into links, but plain CommonMark does not. So such links are
  // serialized as text.
  return isWeb(address) && !/^https?:|@/.test(words) ? `<A ${address}>${words}</A>` : words;
}

function serializeNode(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return (node.textContent ?? '').replace(/\s+/g, ' ');
  if (!(node instanceof Element)) return '';
  const code = node.matches('[data-code-block-seq59], pre') && node.querySelector('code');
  if (code) return `<PRE>${code.textContent?.replace(/\n$/, '')}</PRE>`;
  const inner = () => [...node.childNodes].map(serializeNode).join('');
  const { tagName } = node;
  if (tagName === 'IMG') {
    return serializeLink(node.getAttribute('src'), `🖼 ${node.getAttribute('alt')}`).replace(
      /^🖼 /,
      '',
    );
  }
  if (tagName === 'A') return serializeLink(node.getAttribute('href'), inner());
  if (tagName === 'INPUT') return node.hasAttribute('checked') ? '[x] ' : '[ ] ';
  if (tagName === 'P') return `¶${inner().trim()}¶`;
  if (tagName === 'BR' || tagName === 'HR') return `<${tagName}>`;
  if (tagName === 'OL') return `<OL ${node.getAttribute('start') ?? 1}>${inner()}</OL>`;
  // Messages show headings at other levels than plain CommonMark, so the level is ignored.
  if (/^H\d$/.test(tagName)) return `<H>${inner()}</H>`;
  const isSignificant = /^(?:EM|STRONG|DEL|CODE|UL|LI|BLOCKQUOTE|TABLE|TR|TH|TD)$/.test(tagName);
  return isSignificant ? `<${tagName}>${inner()}</${tagName}>` : inner();
}

/**
 * Serializes the visible text and the significant elements, so that two renderings can be
 * compared.
 */
export const serializeContent = (page: Element): string =>
  serializeNode(page)
    .replace(new RegExp(`[\\s¶]*(</?(?:${blockTags}|BR)>)[\\s¶]*`, 'g'), '$1')
    .replace(/¶[\s¶]*/g, '¶')
    .replace(/^[¶\s]+|[¶\s]+$/g, '');

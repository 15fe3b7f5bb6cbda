import type { ThemeRegistration } from 'shiki/types';

/** What a piece of code is, as far as the interface has a colour for it. */
export type TokenKind =
  'keyword' | 'string' | 'number' | 'function' | 'comment' | 'inserted' | 'deleted';

const scopes: Record<TokenKind, string[]> = {
  comment: ['comment', 'punctuation.definition.comment'],
  keyword: [
    'keyword',
    'storage',
    'entity.name.tag',
    'punctuation.definition.template-expression',
    'markup.heading',
    'variable.language',
  ],
  string: ['string', 'punctuation.definition.string', 'markup.inline.raw', 'markup.underline.link'],
  number: ['constant', 'support.constant', 'constant.character.escape', 'keyword.other.unit'],
  function: [
    'entity.name.function',
    'support.function',
    'entity.name.type',
    'entity.name.class',
    'entity.other.attribute-name',
    'entity.other.inherited-class',
    'support.class',
    'support.type',
    'support.type.property-name',
    'variable.other.constant',
    'variable.other.normal.shell',
    'meta.decorator',
  ],
  inserted: ['markup.inserted'],
  deleted: ['markup.deleted'],
};

const kinds = Object.keys(scopes) as TokenKind[];
const plain = '#000000';
const colourOf = (kind: TokenKind) => `#00000${kinds.indexOf(kind) + 1}`;

/** Its colours are numbers of kinds: the style sheet gives them the colours of the theme. */
export const kindTheme: ThemeRegistration = {
  name: 'kinds',
  type: 'dark',
  fg: plain,
  bg: plain,
  settings: [
    { settings: { foreground: plain } },
    ...kinds.map((kind) => ({ scope: scopes[kind], settings: { foreground: colourOf(kind) } })),
    // Operators are many and mean little: coloured, they would drown the words.
    { scope: ['keyword.operator'], settings: { foreground: plain } },
    {
      scope: [
        'keyword.operator.new',
        'keyword.operator.expression',
        'keyword.operator.logical.python',
      ],
      settings: { foreground: colourOf('keyword') },
    },
    { scope: ['markup.bold'], settings: { fontStyle: 'bold' } },
    { scope: ['markup.italic'], settings: { fontStyle: 'italic' } },
  ],
};

export const kindOfColour = (colour = plain): TokenKind | undefined =>
  kinds[Number.parseInt(colour.slice(1), 16) - 1];

export type LibraryId = 'echarts' | 'chartjs' | 'mermaid' | 'katex' | 'lucide' | 'snapdom';

interface Library {
  id: LibraryId;
  /** The names by which a page can request this library in its list of libraries. */
  names: string[];
  script: string;
  style?: string;
  usage: RegExp[];
}

/** Matches the start of a path segment in a URL or an attribute. */
const segment = '(?:^|[/"\'=\\s])';
const version = '(?:@[^/\\s"\']{1,40})?';

/** The libraries that apps may use. Their files are under `/v1/lib` of the sandbox. */
export const sandboxLibraries: Library[] = [
  {
    id: 'echarts',
    names: ['echarts'],
    script: 'echarts.js',
    usage: [
      /\becharts\s*\.\s*(init|use|graphic|registerTheme)\b/i,
      new RegExp(`${segment}echarts${version}(?:/dist)?/echarts(?:\\.min)?\\.js`, 'i'),
    ],
  },
  {
    id: 'chartjs',
    names: ['chart', 'chartjs', 'chart.js'],
    script: 'chartjs.js',
    usage: [/\bnew\s+Chart\s*\(/i, new RegExp(`${segment}chart\\.?js${version}/`, 'i')],
  },
  {
    id: 'mermaid',
    names: ['mermaid'],
    script: 'mermaid.js',
    usage: [
      /\bmermaid\s*\.\s*(initialize|run|render|init)/i,
      /\bclass\s*=\s*(?:"[^"]*?\bmermaid\b|'[^']*?\bmermaid\b)/i,
    ],
  },
  {
    id: 'katex',
    names: ['katex'],
    script: 'katex.js',
    style: 'katex.css',
    usage: [/\bkatex\s*\.\s*render/i, /\brenderMathInElement\s*\(/i],
  },
  {
    id: 'lucide',
    names: ['lucide'],
    script: 'lucide.js',
    usage: [/\blucide\s*\.\s*createIcons/i, /\bdata-lucide\s*=/i],
  },
  {
    id: 'snapdom',
    names: ['snapdom'],
    script: 'snapdom.js',
    usage: [/\bsnapdom\s*[.(]/i],
  },
];

// The list must not contain "<" or ">". Otherwise a page with a million unclosed comments would
// take quadratic time.
const listComment = /<!--\s*(?:tolva-libs\s*:|tolva:libs\s*=)([^<>]*?)-->/gi;
const metaTag = /<meta\s[^<>]{0,2000}>/gi;
const listInMeta =
  /\sname\s*=\s*["']?tolva-libs["']?\s(?:.*?\s)?content\s*=\s*(?:"([^"]*)"|'([^']*)')/is;

function namedLibraries(html: string): Set<string> {
  const lists = [...html.matchAll(listComment)].map((match) => match[1] ?? '');
  for (const [tag] of html.matchAll(metaTag)) {
    const match = listInMeta.exec(tag);
    if (match) lists.push(match[1] ?? match[2] ?? '');
  }
  return new Set(lists.flatMap((list) => list.toLowerCase().split(/[\s,]+/)));
}

/** Returns the libraries that an app declares or visibly uses, in loading order. */
export function detectSandboxLibs(html: string): LibraryId[] {
  const named = namedLibraries(html);
  return sandboxLibraries
    .filter(
      ({ names, usage }) =>
        names.some((name) => named.has(name)) || usage.some((pattern) => pattern.test(html)),
    )
    .map(({ id }) => id);
}

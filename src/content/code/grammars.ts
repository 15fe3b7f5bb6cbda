/*
 * Maps the language names that people write to grammars, and loads a grammar on demand. A name is
 * first looked up in a map built once from the aliases; the grammar name found there then selects
 * a dynamic import. "text" can be a result of the lookup but has no loader, so callers must handle
 * it before they load anything.
 */
import type { LanguageRegistration } from 'shiki/types';

type GrammarLoader = () => Promise<{ default: LanguageRegistration[] }>;

/**
 * Each import sits in its own function with a literal path, so a bundler can split the grammars
 * and one is fetched only when its loader is called. `satisfies` checks the loaders but keeps the
 * exact keys, from which `GrammarName` is derived.
 */
const grammars = {
  javascript: () => import('shiki/langs/javascript.mjs'),
  jsx: () => import('shiki/langs/jsx.mjs'),
  typescript: () => import('shiki/langs/typescript.mjs'),
  tsx: () => import('shiki/langs/tsx.mjs'),
  json: () => import('shiki/langs/json.mjs'),
  jsonc: () => import('shiki/langs/jsonc.mjs'),
  bash: () => import('shiki/langs/bash.mjs'),
  powershell: () => import('shiki/langs/powershell.mjs'),
  python: () => import('shiki/langs/python.mjs'),
  html: () => import('shiki/langs/html.mjs'),
  css: () => import('shiki/langs/css.mjs'),
  scss: () => import('shiki/langs/scss.mjs'),
  markdown: () => import('shiki/langs/markdown.mjs'),
  yaml: () => import('shiki/langs/yaml.mjs'),
  toml: () => import('shiki/langs/toml.mjs'),
  xml: () => import('shiki/langs/xml.mjs'),
  c: () => import('shiki/langs/c.mjs'),
  cpp: () => import('shiki/langs/cpp.mjs'),
  csharp: () => import('shiki/langs/csharp.mjs'),
  rust: () => import('shiki/langs/rust.mjs'),
  go: () => import('shiki/langs/go.mjs'),
  ruby: () => import('shiki/langs/ruby.mjs'),
  php: () => import('shiki/langs/php.mjs'),
  java: () => import('shiki/langs/java.mjs'),
  kotlin: () => import('shiki/langs/kotlin.mjs'),
  swift: () => import('shiki/langs/swift.mjs'),
  sql: () => import('shiki/langs/sql.mjs'),
  graphql: () => import('shiki/langs/graphql.mjs'),
  dockerfile: () => import('shiki/langs/dockerfile.mjs'),
  makefile: () => import('shiki/langs/makefile.mjs'),
  diff: () => import('shiki/langs/diff.mjs'),
  nginx: () => import('shiki/langs/nginx.mjs'),
  ini: () => import('shiki/langs/ini.mjs'),
} satisfies Record<string, GrammarLoader>;

export type GrammarName = keyof typeof grammars;

/**
 * The record type demands an entry for each grammar, so a grammar added above does not compile
 * until it is listed here. Aliases are separated by single spaces and must be lowercase, because
 * the lookup lowercases its input.
 */
const aliases: Record<GrammarName | 'text', string> = {
  text: 'txt plaintext plain output log',
  javascript: 'js node mjs cjs',
  typescript: 'ts mts',
  bash: 'sh zsh shell console',
  powershell: 'ps1',
  python: 'py',
  html: 'htm',
  yaml: 'yml',
  markdown: 'md',
  xml: 'svg',
  cpp: 'c++ cc',
  csharp: 'cs c#',
  rust: 'rs',
  go: 'golang',
  ruby: 'rb',
  kotlin: 'kt',
  graphql: 'gql',
  dockerfile: 'docker',
  makefile: 'make',
  diff: 'patch',
  ini: 'conf env',
  jsx: '',
  tsx: '',
  json: '',
  jsonc: '',
  css: '',
  scss: '',
  toml: '',
  c: '',
  php: '',
  java: '',
  swift: '',
  sql: '',
  nginx: '',
};

/**
 * A map has no inherited keys, so a language called "constructor" finds nothing.
 */
const grammarNames = new Map<string, GrammarName | 'text'>([['', 'text']]);
for (const [name, others] of Object.entries(aliases)) {
  // The name itself counts as an alias: "python" is registered as "python" and "py". If two
  // grammars shared an alias, the later one would win.
  for (const alias of [name, ...others.split(' ')]) {
    // Splitting an empty list yields one empty string, which would otherwise overwrite the entry
    // for the empty language.
    if (alias) grammarNames.set(alias, name as GrammarName | 'text');
  }
}

/**
 * Returns the highlighting grammar of a language, "text" for plain text, or undefined for unknown
 * languages.
 */
export const grammarForSeq59 = (language: string): GrammarName | 'text' | undefined =>
  grammarNames.get(language.trim().toLowerCase());

export const loadGrammar = async (name: GrammarName): Promise<LanguageRegistration[]> =>
  (await (grammars[name] as GrammarLoader)()).default;

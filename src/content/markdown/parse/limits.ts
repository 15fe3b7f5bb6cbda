import type { gfmTable } from 'micromark-extension-gfm-table';

type Syntax = ReturnType<typeof gfmTable>;
type Construct = Exclude<NonNullable<Syntax['text']>[string], undefined | unknown[]>;

/**
 * So many marks of one paragraph are read as marks, and the rest of them are plain characters. The
 * parser compares every bracket and every star with those before it, and looks for the end of
 * inline code up to the end of the paragraph: one made of nothing else would take minutes.
 */
const limits = {
  '[': 400,
  ']': 400,
  '!': 400,
  '*': 400,
  _: 400,
  '~': 400,
  '<': 400,
  '`': 200,
};

const counts = new WeakMap<object, number>();

function plainBeyond(limit: number, mark: number): Construct {
  return {
    name: 'plainBeyondLimit',
    // Backticks are taken only as whole runs.
    previous(before) {
      return mark !== 96 || before !== mark || this.events.at(-1)?.[1].type === 'characterEscape';
    },
    tokenize(effects, ok, nok) {
      // Each paragraph has a list of events of its own.
      const count = (counts.get(this.events) ?? 0) + 1;
      counts.set(this.events, count);
      return function start(code) {
        if (count <= limit) return nok(code);
        effects.enter('data');
        effects.consume(code);
        return function inRun(next) {
          if (next === mark) {
            effects.consume(next);
            return inRun;
          }
          effects.exit('data');
          return ok(next);
        };
      };
    },
  };
}

export const limitMarks: Syntax = {
  text: Object.fromEntries(
    Object.entries(limits).map(([mark, limit]) => {
      const code = mark.charCodeAt(0);
      return [code, plainBeyond(limit, code)];
    }),
  ),
};

/** The finished tree is searched for mail addresses anyway, and this asks at every letter. */
export const withoutMail: Syntax = { disable: { null: ['emailAutolink'] } };

/** Each address is read up to the next space, also where another one begins inside it. */
export const withoutAddresses: Syntax = { disable: { null: ['wwwAutolink', 'protocolAutolink'] } };

/** Whether a text without spaces holds more addresses than anybody writes there. */
export const hasEndlessAddress = (text: string): boolean =>
  text.length > 200 &&
  (text.match(/\S{200,}/g) ?? []).some((run) => (run.match(/www\.|:\/\/|@/gi)?.length ?? 0) > 20);

const longestBlock = 50_000;
const mostLines = 2000;
const mostContainers = 3000;
const containers = /^[ \t]*(?:(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t]))[ \t]*)+/gm;
const tooDeep =
  /^(?:(?: {64}|\t{16})[ \t]*(?:>|[-+*]|\d{1,9}[.)])[ \t]|(?:[ \t]*(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t]))){12}.*[^-+*\s])/m;

/** A table so wide holds the page up for seconds, and nobody can read it. */
const tooWide = /^(?:[^|\n]*\|){400}/m;

/** Whether reading the marks of a block would take so long that people notice. */
export function isTooHeavy(block: string): boolean {
  if (block.length > longestBlock) return true;
  if (block.length < 1000) return tooDeep.test(block);
  if (block.split('\n', mostLines + 1).length > mostLines) return true;
  if (tooDeep.test(block) || tooWide.test(block)) return true;
  const marks = block.match(containers)?.join('').replace(/\s+/g, '') ?? '';
  return marks.length > mostContainers;
}

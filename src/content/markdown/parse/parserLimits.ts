import type { gfmTable } from 'micromark-extension-gfm-table';

type Syntax = ReturnType<typeof gfmTable>;
type Construct = Exclude<NonNullable<Syntax['text']>[string], undefined | unknown[]>;

/**
 * How many of each Markdown marker are parsed per paragraph. Further ones stay plain characters.
 * The parser compares each bracket and asterisk with all earlier ones, and searches the whole
 * paragraph for the end of inline code, so a paragraph full of markers would take minutes.
 */
const markerLimits = {
  '[': 400,
  ']': 400,
  '!': 400,
  '*': 400,
  _: 400,
  '~': 400,
  '<': 400,
  '`': 200,
};

const markerCounts = new WeakMap<object, number>();

function createMarkerLimit(limit: number, marker: number): Construct {
  return {
    name: 'plainBeyondLimit',
    // A run of backticks counts as a single marker.
    previous(before) {
      return (
        marker !== 96 || before !== marker || this.events.at(-1)?.[1].type === 'characterEscape'
      );
    },
    tokenize(effects, ok, nok) {
      // The parser creates a new list of events for each paragraph, so the count starts at zero
      // in each one.
      const count = (markerCounts.get(this.events) ?? 0) + 1;
      markerCounts.set(this.events, count);
      return function start(code) {
        if (count <= limit) return nok(code);
        effects.enter('data');
        effects.consume(code);
        return function inRun(next) {
          if (next === marker) {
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

export const limitMarkers: Syntax = {
  text: Object.fromEntries(
    Object.entries(markerLimits).map(([mark, limit]) => {
      const code = mark.charCodeAt(0);
      return [code, createMarkerLimit(limit, code)];
    }),
  ),
};

/**
 * Disables the parser's search for mail addresses, which is slow because it runs at every letter.
 * The addresses are found in the parsed tree instead.
 */
export const disableMailLinks: Syntax = { disable: { null: ['emailAutolink'] } };

/**
 * Disables links for bare URLs. The parser reads each URL up to the next space, which is slow if
 * many URLs follow each other without one.
 */
export const disableUrlLinks: Syntax = { disable: { null: ['wwwAutolink', 'protocolAutolink'] } };

/** Whether a run of text without spaces contains more than 20 URLs. */
export const hasTooManyUrls = (text: string): boolean =>
  text.length > 200 &&
  (text.match(/\S{200,}/g) ?? []).some((run) => (run.match(/www\.|:\/\/|@/gi)?.length ?? 0) > 20);

const maxBlockLength = 50_000;
const maxLines = 2000;
const maxContainerMarkers = 3000;
const containerMarkers = /^[ \t]*(?:(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t]))[ \t]*)+/gm;
const tooDeeplyNested =
  /^(?:(?: {64}|\t{16})[ \t]*(?:>|[-+*]|\d{1,9}[.)])[ \t]|(?:[ \t]*(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t]))){12}.*[^-+*\s])/m;

/** Tables with this many columns block the page for seconds and are unreadable anyway. */
const tooManyColumns = /^(?:[^|\n]*\|){400}/m;

/** Whether parsing the block would cause a noticeable delay. */
export function isTooComplex(block: string): boolean {
  if (block.length > maxBlockLength) return true;
  if (block.length < 1000) return tooDeeplyNested.test(block);
  if (block.split('\n', maxLines + 1).length > maxLines) return true;
  if (tooDeeplyNested.test(block) || tooManyColumns.test(block)) return true;
  const marks = block.match(containerMarkers)?.join('').replace(/\s+/g, '') ?? '';
  return marks.length > maxContainerMarkers;
}

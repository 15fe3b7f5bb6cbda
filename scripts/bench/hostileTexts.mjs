/**
 * Builds Markdown, formula and diagram texts that are huge, deeply nested or recursive, each under
 * a readable name. The three helpers below only repeat and wrap strings. The exported object is
 * evaluated once on import, so its values are finished strings, with several diagrams joined into
 * one text.
 */
const diagram = (code) => `\`\`\`mermaid\n${code}\n\`\`\``;
/**
 * `line` gets a zero-based index, and no line break follows the last line: two lines of `A${at}`
 * give `A0\nA1`.
 */
const lines = (count, line) => Array.from({ length: count }, (_, at) => line(at)).join('\n');
/**
 * A depth of 2 with `[` and `](a)` gives `[[1](a)](a)`.
 */
const nested = (depth, before, after) => `${before.repeat(depth)}1${after.repeat(depth)}`;

/** Texts that can block a naive parser of Markdown, formulas or diagrams for a very long time. */
export const hostileTexts = {
  brackets: '['.repeat(100_000),
  'pairs of brackets': nested(50_000, '[', '](a)'),
  quotes: `${'> '.repeat(50_000)}a`,
  emphasis: '*a_'.repeat(33_000),
  'a table of bars': `${'|a'.repeat(2000)}|\n${'|-'.repeat(2000)}|\n${`${'|b'.repeat(2000)}|\n`.repeat(10)}`,
  'thousands of formulas': lines(300, (at) => `${'$x$ '.repeat(60)}$x_{${at}}$\n`),
  'formulas inside formulas': `$$${nested(300, '\\frac{1}{', '}')}$$\n\n$$${nested(900, '\\sqrt{', '}')}$$\n\n$${'{'.repeat(40_000)}$`,
  'formulas that never end': `$\\def\\a#1{\\b{#1#1#1#1}}\\def\\b#1{\\c{#1#1#1#1}}\\def\\c#1{#1#1#1#1#1#1#1#1}\\a{\\a{\\a{\\a{x}}}}$\n\n$\\def\\a{\\a x}\\a$\n\n$\\def\\a{${'x'.repeat(900)}}${'\\a'.repeat(500)}$`,
  'diagrams without end': [
    diagram(`flowchart TD\n${lines(3000, (at) => `A${at} --> A${(at * 7) % 3000}`)}`),
    diagram(`flowchart TD\n${lines(90, (at) => `subgraph s${at}`)}\nA\n${'end\n'.repeat(90)}`),
    diagram(`sequenceDiagram\n${lines(1500, (at) => `A${at % 300}->>B${at % 200}: a`)}`),
    diagram(`flowchart TD\nA[${'x'.repeat(45_000)}]`),
  ].join('\n\n'),
  'a hundred diagrams': lines(100, (at) => `${diagram(`pie\n"${at}": 1`)}\n`),
};

/**
 * The practice bot's long sample text has about this many characters: chapters with paragraphs,
 * lists, tables and code.
 */

const GUIDE_LENGTH = 60_000;

/**
 * Title and code language of each chapter. `as const` keeps the languages as literal types, so a
 * new one here does not compile until sampleLine has a function for it.
 */
const chapters = [
  ['Start with what you have', 'ts'],
  ['Write down what happens', 'python'],
  ['Name things once', 'sql'],
  ['Keep the shop window small', 'css'],
  ['Let machines do the counting', 'bash'],
  ['Say no in a friendly way', 'json'],
  ['Leave room for the unexpected', 'go'],
  ['Repair before you replace', 'rust'],
  ['Ask the people who use it', 'yaml'],
  ['Measure, then decide', 'java'],
  ['Keep a second copy', 'diff'],
  ['Close the day properly', 'html'],
] as const;

/**
 * There are 16 sentences, and paragraph moves on by 5 each time. The two numbers have no common
 * factor, so a paragraph repeats a sentence only after 16. Check this when you add or remove some.
 */
const sentences = [
  'Most shops grow one shelf at a time, and most of the trouble comes from the shelf that nobody remembers.',
  'It helps to walk through the rooms once a week as if you were a guest.',
  'Whatever is used every day belongs within reach, and everything else may wait further back.',
  'A good list is short enough to be read while the kettle boils.',
  'When two people keep the same figures in two books, both books are wrong by Friday.',
  'Decide early who may change a price, and write that name beside the till.',
  'The first version may be plain, as long as it tells the truth.',
  'People forgive a delay that was announced, and rarely one that was not.',
  'If a step is easy to forget, let the next step fail without it.',
  'A label costs a minute and saves an hour in the month after next.',
  'Try the new way with one product first, and give it two full weeks.',
  'Old habits are usually answers to questions that somebody once had.',
  'Throwing something away is a decision too, so write down why.',
  'The quiet hours are the best ones for work that needs a clear head.',
  'What cannot be explained to a newcomer in five minutes is not finished yet.',
  'Keep the receipts of your experiments: they are worth more than the experiments.',
];

/**
 * Each function writes one line of code from its number, so that the lines of a block differ.
 */
const sampleLine: Record<(typeof chapters)[number][1], (n: number) => string> = {
  ts: (n) =>
    `export const shelf${n} = { place: ${n}, items: stock.filter((item) => item.shelf === ${n}) };`,
  python: (n) =>
    `day_${n} = sum(sale.amount for sale in sales if sale.day == ${n})  # all tills together`,
  sql: (n) =>
    `SELECT name, SUM(amount) AS taken FROM sales WHERE shelf = ${n} GROUP BY name ORDER BY taken DESC;`,
  css: (n) =>
    `.shelf-${n} { grid-column: ${(n % 4) + 1}; padding: ${n + 4}px; border-radius: 10px; }`,
  bash: (n) => `cp "books/week-${n}.csv" "copies/week-${n}.csv" && echo "week ${n} is safe"`,
  json: (n) =>
    `  "answer-${n}": { "text": "Thank you for asking. Not this month.", "tone": "warm", "again": ${n} },`,
  go: (n) =>
    `func reserve${n}(stock int) int { return stock - min(stock, ${n}) } // never below zero`,
  rust: (n) =>
    `fn repair_${n}(tool: &mut Tool) { tool.turns += ${n}; tool.last_checked = today(); }`,
  yaml: (n) => `  - question: "Did you find what you came for, visit ${n}?"`,
  java: (n) =>
    `int[] week${n} = { ${n}, ${n + 3}, ${n + 7} }; // before, during and after the change`,
  diff: (n) =>
    `${n % 2 ? '-' : '+'} copy of week ${n} kept ${n % 2 ? 'beside the original' : 'in another building'}`,
  html: (n) =>
    `<li><label><input type="checkbox"> Task ${n}: lights, oven, till, back door</label></li>`,
};

type Translate = (text: string, values?: Record<string, number>) => string;

/**
 * Fills in the values without translating. A placeholder without a value would become the word
 * “undefined”.
 */
const formatEnglish: Translate = (text, values = {}) =>
  text.replace(/\{(\w+)\}/g, (_, name: string) => String(values[name]));

/**
 * Starts again at the top after the last sentence: 18 gives the one at index 2. `at` must be a
 * whole number and not negative.
 */
const sentence = (at: number) => sentences[at % sentences.length] ?? '';

/**
 * Example: from 3 with a count of 4 takes the sentences 3, 8, 13 and 18, which wraps to 2.
 */
const paragraph = (from: number, count: number, translate: Translate): string =>
  Array.from({ length: count }, (_, index) => translate(sentence(from + index * 5))).join(' ');

/**
 * Joins a heading, a paragraph, a code block and a list, then adds paragraphs until the text has
 * at least `length` characters. It stops after a whole paragraph, so the result is usually a
 * little longer.
 */
function chapter(index: number, length: number, translate: Translate): string {
  const [title, language] = chapters[index] ?? chapters[0];
  const lines = Array.from({ length: 16 }, (_, line) => sampleLine[language](line + 1));
  const parts = [
    `## ${index + 1}. ${translate(title)}`,
    paragraph(index, 4, translate),
    `\`\`\`${language}\n${lines.join('\n')}\n\`\`\``,
    [0, 1, 2, 3].map((item) => `- ${translate(sentence(index * 3 + item))}`).join('\n'),
  ];
  // The chapters at index 0, 3, 6 and 9 get a table. At index 3, week 1 has 1 * 37 + 3 = 40 visits
  // and 90 - 3 = 87 %.
  if (index % 3 === 0) {
    const rows = [1, 2, 3, 4].map(
      (week) =>
        `| ${translate('Week {week}', { week })} | ${week * 37 + index} | ${90 - week * 3} % |`,
    );
    parts.push(`${translate('| | Visits | Content |')}\n| --- | ---: | ---: |\n${rows.join('\n')}`);
  }
  // Each added paragraph has 3 to 6 sentences, depending on `from`.
  for (let size = parts.join('\n\n').length, from = index; size < length; from += 1) {
    const next = paragraph(from, 3 + (from % 4), translate);
    parts.push(next);
    // The 2 stands for the blank line that `join` puts before the paragraph, so `size` stays exact
    // without joining again.
    size += next.length + 2;
  }
  return parts.join('\n\n');
}

/**
 * Each of the 12 chapters gets 60,000 / 12 = 5,000 characters as its minimum.
 */
export const longGuide = (translate = formatEnglish): string =>
  [
    `# ${translate('A small shop, kept well')}`,
    ...chapters.map((_, index) => chapter(index, GUIDE_LENGTH / chapters.length, translate)),
  ].join('\n\n');

const questions = [
  'Can you sum up last week for me?',
  'What would you change first?',
  'Please make that shorter.',
  'And what does it cost?',
  'Good. Write it as a list.',
  'Why did the figures fall on Wednesday?',
  'Remind me what we said about the second shelf.',
  'Thanks! One more thing: who can look after the till on Saturday?',
];

/**
 * Returns one message of a long everyday conversation, with short questions and answers of very
 * different length.
 */
export function everydayMessage(index: number): string {
  // Even numbers are the user's questions, which repeat after 16 messages: 18 / 2 = 9, and 9 % 8
  // gives question 1.
  if (index % 2 === 0) return questions[(index / 2) % questions.length] ?? '';
  // Every 40th message is a long chapter. 79 / 40 is 1.975, and `| 0` cuts it to chapter 1;
  // otherwise the heading would show a fraction.
  if (index % 40 === 39) return chapter(((index / 40) % chapters.length) | 0, 2500, formatEnglish);
  // Only odd numbers get here, so the answer has 2 or 4 sentences.
  const text = paragraph(index, 1 + (index % 4), formatEnglish);
  // Of these, multiples of 9 such as 9 and 27 also get a short list.
  if (index % 9 !== 0) return text;
  return `${text}\n\n- ${sentence(index)}\n- ${sentence(index + 2)}`;
}

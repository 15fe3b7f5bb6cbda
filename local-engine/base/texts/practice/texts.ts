/**
 * The English messages that the practice bot shows: two welcome texts, a replacement for them once
 * a real model answers, and sample answers with a table, code, formulas, a diagram and a task
 * list. They are plain strings, with Markdown in most of them, and nothing here sends or times
 * them. The Russian table imports most of them and uses each whole string as a lookup key, so an
 * edit here changes the key along with the text, while the translation has to be adapted by hand.
 * The sentence below is built into both welcome texts, so changing it changes both keys.
 */
const examples = 'Write **help** to see what it can show.';

/** The first message for the owner of the computer. */
export const tour = `This workspace runs on your own computer with a practice bot: no account, no key, nothing leaves the machine. ${examples}`;

/** The first message for people who joined by an invitation. */
export const guestTour = `This is a workspace of your own, on the computer that runs this Tolva. Its practice bot needs no key. ${examples}`;

/** Replaces both first messages as soon as the bot has a real model. */
export const tourWithModel =
  'Your own model now answers here. Ask for whatever you like: a packing list as a small app, a diagram of how bread is made, a reminder every Monday at 9.';

/**
 * The colons in the separator row align the three number columns to the right and leave Day and
 * Note on the left. The Note cells of Tuesday and Friday are empty on purpose of the format: the
 * cell must stay, or the row would have fewer columns than the heading. Takings carry a currency
 * sign and a thousands comma, as in €1,184.40, so sorting them as plain text would put Friday
 * before Monday's €742.50. The Russian version repeats the same figures in its own notation.
 */
export const table = `Here is a week in a small bakery. Click a heading to sort it.

| Day | Loaves | Rolls | Takings | Note |
| --- | ---: | ---: | ---: | --- |
| Monday | 84 | 210 | €742.50 | quiet |
| Tuesday | 91 | 245 | €816.00 | |
| Wednesday | 88 | 198 | €731.20 | rain all day |
| Thursday | 102 | 260 | €905.80 | market day |
| Friday | 127 | 340 | €1,184.40 | |
| Saturday | 164 | 512 | €1,706.90 | sold out by noon |`;

/**
 * The backticks are escaped because the whole message is itself a template literal. Keep exactly
 * one fenced block: the Russian text cuts it out of this string and reuses it unchanged. In the
 * sample, a Map keeps its keys in the order of first insertion, which gives the promised order of
 * groups: grouping 1, 2, 3 by remainder modulo 2 gives 1 → [1, 3], then 0 → [2]. An empty list
 * gives an empty Map.
 */
export const code = `This groups a list by any key you choose:

\`\`\`ts
/** Sorts items into groups, in the order in which each group first appears. */
export function groupBy<Item, Key>(items: Item[], keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}
\`\`\`

For example, \`groupBy(orders, (order) => order.day)\` gives one list for each day.`;

/**
 * Every TeX backslash is doubled, because a template literal would otherwise consume it: a single
 * one before "frac" would turn into a form feed character. The figures belong together: 1.04 to
 * the power of 10 is about 1.48024, so 1000 grows to 1480.24, a gain of 48 percent, which the last
 * line calls almost half. Whoever changes the start, the rate or the years must work out the
 * result and that closing remark again.
 */
export const math = `This is how compound interest grows:

$$
K_n = K_0 \\left(1 + \\frac{p}{100}\\right)^n
$$

If you start with $K_0 = 1000$ at a rate of $p = 4$, after ten years you have

$$
K_{10} = 1000 \\cdot 1.04^{10} \\approx 1480.24
$$

so almost half as much again.`;

/**
 * The names before the brackets, such as You, Engine and Card, are Mermaid node ids, and only the
 * text inside the brackets is displayed. A translation can therefore change the labels but must
 * keep the ids, since the arrows refer to them. Answer is used by the "denied" arrow before its
 * label appears in the last row, which Mermaid accepts. A denied card leads straight to the answer
 * and skips the work, while an allowed one joins the same path as a message that needs no
 * approval.
 */
export const diagram = `How a message travels through this workspace:

\`\`\`mermaid
flowchart LR
  You([You write]) --> Engine[Tolva stores it]
  Engine --> Bot{Needs your OK?}
  Bot -- no --> Work[Bot works]
  Bot -- yes --> Card[Card in the chat]
  Card -- allowed --> Work
  Card -- denied --> Answer
  Work --> Answer([Answer])
\`\`\``;

/**
 * The half minute is only stated here, the string carries no timing of its own, so the wording has
 * to agree with the pace at which it is delivered. The paragraphs invite the reader to scroll,
 * queue a message, stop the answer or close the page while it is still being written, so the text
 * needs enough length to leave time for that.
 */
export const slow = `Good things take a moment, so this answer takes half a minute on purpose. Use the time to try things out.

You can scroll up and read in peace: the page stays where you are. You can write your next message: it waits in line, and you can remove it or send it right away.

You can stop me, and what I have written so far stays in the conversation. You can also close the page, because I carry on without it. When you come back, the whole answer will be there.

And if you just waited: thank you for your patience.`;

/**
 * The sentence breaks off without a full stop because it stands for an answer that gets cut off.
 * Completing it would spoil the example, and the translation stops at the same point.
 */
export const failing = `This answer starts like any other, and you would expect it to end well. But halfway through`;

/**
 * A complete Markdown document with open task items, three for Saturday and two for Sunday. The
 * closing backtick stands on its own line so that the text ends with a newline, which is also part
 * of the string when it serves as a translation key.
 */
export const weekendPlan = `# A weekend in the garden

## Saturday
- [ ] Sow beans and peas
- [ ] Mend the rain barrel
- [ ] Ask the neighbours about the ladder

## Sunday
- [ ] Nothing before ten
- [ ] Cake under the apple tree
`;

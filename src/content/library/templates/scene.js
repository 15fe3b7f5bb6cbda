// Small SVG illustrations, so that the pages load no images.
const palettes = [
  {
    high: '#f3d9b1',
    low: '#dd9f7b',
    sun: '#fff3d6',
    sea: '#7fa3a6',
    deep: '#54797f',
    dark: '#7d5f52',
  },
  {
    high: '#bcd3d3',
    low: '#f0dfc0',
    sun: '#fffaf0',
    sea: '#6f9ca6',
    deep: '#447380',
    dark: '#56705f',
  },
  {
    high: '#e5b7a0',
    low: '#8e7390',
    sun: '#ffe3c2',
    sea: '#6b7896',
    deep: '#46536f',
    dark: '#574f66',
  },
  {
    high: '#cfe0cf',
    low: '#f4e6c6',
    sun: '#fff8e2',
    sea: '#7cab9f',
    deep: '#4d8078',
    dark: '#6b6a4a',
  },
];
/**
 * The index wraps around, so any number of cards gets colours: with four palettes, card 5 uses the
 * second one, like card 1.
 */
const getPalette = (index) => palettes[index % palettes.length];

/**
 * Every scene is drawn on a 320 × 132 area. `slice` fills the whole box and crops what sticks out,
 * keeping the middle. The picture is decoration, so screen readers skip it.
 */
const createSvg = (content) =>
  `<svg class="scene" viewBox="0 0 320 132" preserveAspectRatio="xMidYMid slice" aria-hidden="true">${content}</svg>`;

/**
 * Draws one row of four windows for each floor, where `top` is the upper edge of the row. Each `z`
 * returns to the start of its window, so `m16 0` places the next one 16 units further: at x 205,
 * 221, 237 and 253, all within the walls.
 */
const windows = (floors) =>
  floors
    .map(
      (top) =>
        `<path d="M205 ${top}h8v10h-8zm16 0h8v10h-8zm16 0h8v10h-8zm16 0h8v10h-8z" fill="#f7d794"/>`,
    )
    .join('');

/**
 * The index sets the height of the hotel: index 0 has two floors, index 1 three and index 2 only
 * one, then it repeats.
 */
function hotel(index, dark) {
  const floors = [79, 60, 41].slice(0, 1 + ((index + 1) % 3));
  // The floors are listed from the bottom up, so the last one is the highest. The walls start 10
  // units above its windows and always end at y 104: two floors give a top of 50 and walls 54
  // high.
  const top = floors.at(-1) - 10;
  return `
    <path d="M196 104V${top}h74v${104 - top}z" fill="#fbf3e4"/>
    <path d="M190 ${top}h86l-6-8h-74z" fill="${dark}"/>
    ${windows(floors)}
    <path d="M172 108q3-28-2-46" stroke="${dark}" stroke-width="3" fill="none"/>
    <path d="M170 62q-14-9-24 2 13-4 24-2m0 0q-6-15-20-13 13 3 20 13m0 0q4-14 19-10-13 1-19 10m0 0q15-5 22 7-11-7-22-7" fill="${dark}"/>`;
}

/**
 * The unused first parameter keeps the signature of `hotel`, because `coastScene` calls all
 * subjects in the same way.
 */
const villa = (_, dark) => `
  <path d="M176 100V66h62v34z" fill="#fbf3e4"/>
  <path d="M212 66V44h56v56h-30V66z" fill="#fff" fill-opacity=".75"/>
  <path d="M170 66h72v-5h-72zm36-22h68v-5h-68z" fill="${dark}"/>
  <path d="M184 74h20v18h-20zm26 0h20v18h-20zm32-22h18v16h-18z" fill="#f7d794"/>
  <path d="M146 104q-9-24 0-52 9 28 0 52m18 0q-7-17 0-38 7 21 0 38" fill="${dark}"/>
  <path d="M178 108h82l10 12H166z" fill="#9fd0d3"/>`;

const yacht = (_, dark) => `
  <path d="M208 24v70" stroke="${dark}" stroke-width="2.5"/>
  <path d="M212 30q30 26 34 58h-34z" fill="#fff" fill-opacity=".94"/>
  <path d="M204 38q-20 24-26 50h26z" fill="#fbf3e4"/>
  <path d="M164 94h98q-8 16-22 16h-58q-13 0-18-16" fill="${dark}"/>
  <path d="M180 118h66M194 125h36" stroke="#fff" stroke-opacity=".45" stroke-width="2"/>`;

/**
 * The keys are the values that `coastScene` accepts as its subject. Another value would find no
 * function here, and the call would throw.
 */
const subjects = { hotel, villa, yacht };
const beach = '<path d="M120 132q24-30 74-29h206v29z" fill="#e7d0a8"/>';

/** Draws a coast with a hotel, villa or yacht. The index varies the colours. */
export function coastScene(subject, index) {
  const { high, low, sun, sea, deep, dark } = getPalette(index);
  // The sun moves with the index: it stands at 70, 46 for index 0, at 90, 36 for index 1 and at
  // 110, 46 for index 2.
  const [x, y] = [70 + (index % 3) * 20, 46 - (index % 2) * 10];
  // All pictures share the ids of one document, so the gradient's id contains the subject and the
  // index. With equal ids, a sky could take the colours of another card.
  const light = `light-${subject}${index}`;
  // Every second picture is mirrored.
  const turn = index % 2 === 1 ? ' transform="matrix(-1 0 0 1 320 0)"' : '';
  // SVG paints in document order: sky, sun, hills, sea, then the beach and the subject on top. The
  // yacht gets no beach because it lies on the water.
  return createSvg(`<g${turn}>
    <linearGradient id="${light}" x2="0" y2="1"><stop stop-color="${high}"/><stop offset=".75" stop-color="${low}"/></linearGradient>
    <path d="M-80-40h480v180H-80z" fill="url(#${light})"/>
    <circle cx="${x}" cy="${y}" r="30" fill="${sun}" fill-opacity=".3"/>
    <circle cx="${x}" cy="${y}" r="17" fill="${sun}"/>
    <path d="M-80 88q70-40 130-16t110-6 90 6 150-10v40H-80z" fill="${dark}" fill-opacity=".32"/>
    <path d="M-80 86h480v54H-80z" fill="${sea}"/>
    <path d="M-80 110q60-8 120 0t120 0 120 0 120 0v30H-80z" fill="${deep}" fill-opacity=".55"/>
    <path d="M44 95h44M72 102h30M106 97h18" stroke="${sun}" stroke-opacity=".6" stroke-width="2" stroke-linecap="round"/>
    ${subject === 'yacht' ? '' : beach}${subjects[subject](index, dark)}
  </g>`);
}

/** Draws a laid table from above. */
export function tableScene(index) {
  const { high, low, sea, deep, dark } = getPalette(index);
  // Three wine colours and four palettes repeat at different steps, so the same combination
  // returns only after 12 cards.
  const wine = ['#8c3b46', '#e9d48f', '#b8606b'][index % 3];
  return createSvg(`
    <path d="M-80-40h480v220H-80z" fill="${low}"/>
    <path d="M-80 20h480M-80 112h480M60-40v220M260-40v220" stroke="${high}" stroke-width="10" stroke-opacity=".35"/>
    <circle cx="160" cy="70" r="49" fill="${dark}" fill-opacity=".22"/>
    <circle cx="160" cy="66" r="49" fill="#fffaf0"/>
    <circle cx="160" cy="66" r="34" fill="none" stroke="${dark}" stroke-opacity=".18" stroke-width="1.5"/>
    <path d="M136 74q22-2 46-20" stroke="${deep}" stroke-width="2" fill="none" stroke-linecap="round"/>
    <path d="M148 72q-2-13 8-16 4 10-8 16m4 0q8 10 18 4-7-9-18-4m10-5q-1-12 9-14 3 10-9 14m4-2q9 7 17 1-7-8-17-1" fill="${sea}"/>
    <path d="M92 34v16q0 6 6 6v42M104 34v16q0 6-6 6V34" stroke="#fffaf0" stroke-width="3" fill="none" stroke-linecap="round"/>
    <path d="M222 98V34q9 8 8 34h-8" stroke="#fffaf0" stroke-width="3" fill="#fffaf0" stroke-linejoin="round"/>
    <circle cx="252" cy="34" r="15" fill="#fffaf0" fill-opacity=".6"/><circle cx="252" cy="34" r="11" fill="${wine}"/>`);
}

/**
 * Builds the sample HTML that the preview test wraps into messages and runs one after another. The
 * values are fragments: the test puts a doctype and a title in front and an empty script behind
 * them. The key becomes that title and then the exact name by which the card is found, so it has
 * to be plain text that is safe inside a title element. The chart gets its rects from the helper,
 * which sets them 60 units apart: the first of 12 starts at x = 20, the last at 11 * 60 + 20 =
 * 680, ending at 720 inside the 800 wide viewBox.
 */
const bars = (count: number) =>
  Array.from(
    { length: count },
    (_, at) => `<rect x="${at * 60 + 20}" y="40" width="40" height="150"/>`,
  ).join('');

/** Typical pages as models write them. The key describes the content. */
export const samplePages: Record<string, string> = {
  'a chart with its words': `<style>body { font-family: system-ui, sans-serif; padding: 24px; }
    .legend { display: flex; gap: 16px; margin-top: 12px; }</style>
    <h1>Visitors by month</h1><p>More people came in spring than in the whole year before.</p>
    <svg viewBox="0 0 800 400" role="img">${bars(12)}</svg>
    <div class="legend"><span>2024</span><span>2025</span></div>`,
  'long paragraphs': `<h1>What the lease says</h1>${'<p>The tenant keeps the rooms in the state in which they were handed over, except for what comes with their ordinary use, and says at once when something breaks.</p>'.repeat(3)}`,
  'cards in a grid': `<style>body { font: 16px/1.5 system-ui; padding: 20px; }
    .grid { display: grid; grid-template-columns: repeat(auto-fit, minmax(180px, 1fr)); gap: 16px; }
    .card { padding: 20px; border: 1px solid #ccc; border-radius: 12px; }
    .big { font-size: 28px; font-weight: 700; }</style>
    <h2>This week</h2><div class="grid">
    ${['Steps', 'Sleep', 'Water'].map((one) => `<div class="card"><div>${one}</div><div class="big">42</div><div>7 % more</div></div>`).join('')}</div>`,
  'a table': `<style>table { width: 100%; border-collapse: collapse; } td, th { padding: 10px; border-bottom: 1px solid #ccc; text-align: left; }</style>
    <h2>Trains to Lisbon</h2><table><tr><th>From</th><th>Leaves</th><th>Price</th></tr>
    ${'<tr><td>Porto Campanhã</td><td>08:40</td><td>€31</td></tr>'.repeat(5)}</table>`,
  'a form': `<style>body { padding: 24px; font-family: sans-serif; } label { display: block; margin: 12px 0 4px; } input { width: 100%; padding: 10px; } button { margin-top: 16px; padding: 12px 20px; }</style>
    <h1>Tip</h1><label>Bill</label><input><label>People</label><input><button>Split it</button><p>Each pays €0</p>`,

  'a calculator': `<style>body{font-family:system-ui;padding:20px} .keys{display:grid;grid-template-columns:repeat(4,1fr);gap:8px} button{padding:16px;font-size:18px} output{display:block;padding:16px;font-size:28px;text-align:right}</style>
   <output>0</output><div class="keys">${[...'789/456*123-0.=+'].map((k) => `<button>${k}</button>`).join('')}</div>`,
  'a plan': `<style>body{font-family:system-ui;max-width:700px;margin:0 auto;padding:24px;line-height:1.6}</style><h1>Three days in Lisbon</h1><h2>Monday</h2><ul><li>Alfama on foot</li><li>Lunch at the market</li></ul><h2>Tuesday</h2><ul><li>Belém</li><li>Tram 28</li></ul>`,

  'a page without styles': `<h1>Pack</h1><form><label><input type="checkbox"> Socks</label> <select><option>One pair</option></select>
   <button>Done</button></form><p><a href="#top">Back</a></p><textarea>Notes</textarea>`,
  'a form with a frame': `<style>form { display: grid; gap: 20px; padding: 16px; border: 2px solid; } .wide { padding: 30px; }</style>
   <body class="wide"><form><label>Name <input></label><label>Town <input></label><button>Send</button></form>`,
};

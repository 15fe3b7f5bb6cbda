import type { Step, TestBrowserBot } from './testBrowserBot';

type State = Record<string, string | number | boolean>;

/** Changes a page like most frameworks do: elements stay, and only what differs is written. */
const morph = `const morph = (old, next) => {
  if (old.nodeName !== next.nodeName) return old.replaceWith(next);
  if (old.nodeType === 3) { if (old.data !== next.data) old.data = next.data; return; }
  for (const { name } of [...old.attributes]) if (!next.hasAttribute(name)) old.removeAttribute(name);
  for (const { name, value } of next.attributes) if (old.getAttribute(name) !== value) old.setAttribute(name, value);
  const [olds, nexts] = [[...old.childNodes], [...next.childNodes]];
  nexts.forEach((one, at) => (olds[at] ? morph(olds[at], one) : old.append(one)));
  for (const one of olds.slice(nexts.length)) one.remove();
};`;

/** A page that draws itself from its state. Its buttons can `set()` that, and `tell()` the server something. */
export const drawn = (state: State, view: (state: State) => string, script = ''): string =>
  `<!doctype html><title>App</title><div id="app"></div><script>${morph}
    const s = ${JSON.stringify(state)}; const view = ${view};
    const draw = () => { const next = app.cloneNode(false); next.innerHTML = view(s); morph(app, next); };
    const set = (change) => { Object.assign(s, change); draw(); };
    const tell = (what) => fetch('/did', { method: 'POST', body: what });
    const later = (change, ms = 50) => setTimeout(() => set(change), ms);
    draw(); ${script}</script>`;

/** What a bot does in a page, what this must have sent, and how many questions the user is asked. */
export type Task = [name: string, page: string, steps: Step[], sent: string[], cards: number];

/** Plays a task where the user is known and agrees to each card. */
export async function play(bot: TestBrowserBot, [, page, steps]: Task) {
  await bot.visit({ '/': page }, true);
  let cards = 0;
  for (const step of steps) {
    await bot.act([step]);
    if (await bot.findCard()) {
      cards += 1;
      await bot.respond('allow');
    }
    await bot.sendMarker();
  }
  const sent = bot.findReceived('POST /did').map((line) => line.replace(/^POST \/did ?/, ''));
  return { sent, cards };
}

import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { open, press, TestBrowserBots, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

type Colour = [red: number, green: number, blue: number];
const green: Colour = [0, 255, 0];
const blue: Colour = [0, 0, 255];
const frameColour: Colour = [224, 0, 108];

/** Returns the smallest box with all pixels of about this colour, or null if there are none. */
async function findColour(picture: ArrayBuffer, colour: Colour) {
  const { data, info } = await sharp(picture).raw().toBuffer({ resolveWithObject: true });
  const [xs, ys] = [new Set<number>(), new Set<number>()];
  for (let at = 0; at < data.length; at += info.channels) {
    if (colour.some((part, index) => Math.abs(part - (data[at + index] ?? 0)) > 40)) continue;
    const pixel = at / info.channels;
    xs.add(pixel % info.width);
    ys.add(Math.floor(pixel / info.width));
  }
  if (xs.size === 0) return null;
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { left, top, width: Math.max(...xs) - left, height: Math.max(...ys) - top };
}

const page = `<body style="background: #222"><p style="height: 1800px">Orders</p>
  <p style="background: #0f0">open sesame</p><p style="background: #00f">Tea</p>
  <button style="width: 200px; height: 50px" onclick="fetch('/did', { method: 'POST' })">Cancel order</button>`;

test.each([
  ['a large window', { width: 1280, height: 800 }, 800],
  // Then the picture also shows what stands above the window.
  ['a low window', { width: 410, height: 120 }, 410],
])('a card shows its page in %s, with the button marked and secrets covered', (_, size, height) =>
  bots.use(async (bot) => {
    const { tolva, botId, model } = bot;
    const login = { site: 'x.example', username: 'anna', password: 'open sesame' };
    await tolva.call('POST', '/api/logins', { ...login, bots: [botId] });
    await bot.visit({ '/': page }, true);
    const resize = async () => (await bot.getPage()).setViewportSize(size);
    await bot.act([open('/'), { act: resize }, press('Cancel order')]);
    const asked = (await tolva.messages(bot.threadId)).findLast(({ card }) => card);
    expect(asked?.attachments).toHaveLength(1);
    const path = `/api/threads/${bot.threadId}/messages/${asked?.id}/file?ref=0`;
    const picture = await (await tolva.fetch(path)).arrayBuffer();
    expect(await sharp(picture).metadata()).toMatchObject({ width: size.width, height });
    expect(await findColour(picture, green)).toBeNull();
    const [tea, frame] = [await findColour(picture, blue), await findColour(picture, frameColour)];
    expect(tea?.height).toBeGreaterThan(10);
    // The frame lies around the button, which stands 16 pixels below the tea.
    expect(frame?.width).toBeCloseTo(213, -1);
    expect(frame?.height).toBeCloseTo(63, -1);
    expect(Number(frame?.top) - Number(tea?.top) - Number(tea?.height)).toBeCloseTo(10, -1);

    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toHaveLength(1);
    expect(JSON.stringify(model.requests)).not.toMatch(/image_url|page\.jpg/);
    for (const library of [`/api/bots/${botId}/library`, '/api/tolva-library/all'])
      expect(JSON.stringify((await tolva.call('GET', library)).body)).not.toContain('page.jpg');
  }),
);

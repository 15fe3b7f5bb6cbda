import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { hostileTexts } from '../scripts/bench/hostileTexts.mjs';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { extendAppTimeout } from './extendAppTimeout';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

async function postBotMessage(
  engine: TestEngine,
  message: Record<string, unknown>,
  stream = false,
) {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  await engine.control({ do: 'say', botId: bots[0]?.id, message, stream });
}

const richAnswer = `Three steps:

1. Compare the flats
2. Write to the *agents*
3. Sign

\`\`\`js
const rent = flats.filter((flat) => flat.price <= 900);
\`\`\`

The deposit grows like

$$
K_n = K_0 \\left(1 + \\frac{p}{100}\\right)^n
$$

with $p = 2$, and the visit costs $5 or $10.

\`\`\`mermaid
flowchart LR
  Visit --> Offer{Good?}
  Offer -- yes --> Sign
  Offer -- no --> Visit
\`\`\`

| Flat | Rent | Size |
|---|--:|--:|
| Rua do Sol | €860 | 48 |
| Rua Augusta | €1,090 | 44 |
| =Rua Garrett | €790 | — |
| Rua Bela | €895 | 52 |

That is all.`;

/**
 * Records when the newest answer gets shorter, because that moves the text that the user is
 * reading.
 */
const recordShrinking = (page: Page) =>
  page.evaluate(() => {
    const shrinks: string[] = [];
    let last: { answer?: Element | undefined; height: number } = { height: 0 };
    const look = () => {
      const answer = [...document.querySelectorAll('.message--assistant .message-text')].at(-1);
      const height = answer?.getBoundingClientRect().height ?? 0;
      const lost = last.answer === answer ? Math.round(last.height - height) : 0;
      if (lost > 30) shrinks.push(`${lost} px after "${answer?.textContent?.slice(-30)}"`);
      last = { answer, height };
      requestAnimationFrame(look);
    };
    look();
    Object.assign(window, { shrinks });
  });

const chartPage = `<!doctype html>
<title>Rents</title>
<style>body { font: 15px sans-serif; }</style>
<h1>Rents by city</h1>
<svg viewBox="0 0 600 300"><rect x="50" y="80" width="90" height="220" fill="#c2703d"/></svg>
<button onclick="this.textContent = 'Sorted'">Sort</button>`;

test('a page in an answer is a static preview, and runs after Run is pressed', async ({
  page,
  engine,
}) => {
  await extendAppTimeout(page);
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await recordShrinking(page);
  const text = `Here they are:\n\n\`\`\`html\n${chartPage}\n\`\`\`\n\nPorto is the cheapest.`;
  await postBotMessage(engine, { text }, true);

  const answer = page.locator('.message--assistant').last();
  await expect(answer.getByText('Porto is the cheapest.')).toBeVisible();
  const card = answer.getByRole('region', { name: 'Rents' });
  await expect(card.frameLocator('iframe').locator('rect')).toBeVisible();
  await expect(answer.locator('pre')).toHaveCount(0);
  expect(await page.evaluate(() => (window as unknown as { shrinks: string[] }).shrinks)).toEqual(
    [],
  );
  await card.getByRole('button', { name: 'Run' }).click();
  const app = card.frameLocator('iframe[data-sandbox-frame-seq74]').frameLocator('iframe');
  await app.getByRole('button', { name: 'Sort' }).click();
  await expect(app.getByRole('button', { name: 'Sorted' })).toBeVisible();
});

test('a streamed answer keeps its elements, and its table can be sorted and exported', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await recordShrinking(page);
  await postBotMessage(engine, { text: richAnswer }, true);

  const answer = page.locator('.message--assistant').last();
  await expect(answer.getByText('Compare the flats')).toBeVisible();
  const firstItem = await answer.locator('li').first().elementHandle();
  await expect(answer.getByText('That is all.')).toBeVisible();
  await expect(answer.getByRole('img', { name: 'Mermaid diagram' })).toBeVisible();
  await expect(answer.locator('[data-math-seq65="ready"]')).toHaveCount(2);
  await expect(answer.locator('pre .code-tok-seq59').first()).toHaveText('const');
  await expect(answer.getByText('the visit costs $5 or $10')).toBeVisible();
  await expect(answer.getByRole('button', { name: 'Copy message' })).toBeVisible();
  // The finished answer keeps the DOM elements of the streamed one.
  expect(await firstItem?.evaluate((item) => item.isConnected)).toBe(true);
  expect(await page.evaluate(() => (window as unknown as { shrinks: string[] }).shrinks)).toEqual(
    [],
  );

  await expectAccessible(page, '.chat-feed');

  const flats = answer.locator('tbody td:first-child');
  const rent = answer.getByRole('button', { name: 'Rent' });
  const byRent = ['=Rua Garrett', 'Rua do Sol', 'Rua Bela', 'Rua Augusta'];
  await rent.click();
  await expect(flats).toHaveText(byRent);
  await rent.click();
  await expect(flats).toHaveText(byRent.toReversed());
  await expect(answer.getByRole('columnheader', { name: 'Rent' })).toHaveAttribute(
    'aria-sort',
    'descending',
  );

  const download = page.waitForEvent('download');
  await answer.getByRole('button', { name: 'CSV' }).click();
  const file = await download;
  expect(file.suggestedFilename()).toMatch(/^tolva-table-\d{8}-\d{4}\.csv$/);
  expect(await readFile(await file.path(), 'utf8')).toBe(
    '\ufeffFlat,Rent,Size\r\nRua Augusta,"€1,090",44\r\nRua Bela,€895,52\r\nRua do Sol,€860,48\r\n"\'=Rua Garrett",€790,—',
  );

  await answer.locator('.md-table-seq59').getByRole('button', { name: 'Open in Canvas' }).click();
  const canvas = page.locator('.canvas-seq70').frameLocator('iframe');
  await expect(canvas.locator('tbody td:first-child')).toHaveText(byRent.toReversed());
});

test('on a phone: a wide table keeps its first column and its buttons in place while it scrolls', async ({
  page,
  engine,
}) => {
  await page.setViewportSize({ width: 360, height: 800 });
  await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
  const days = ['Понедельник', 'Вторник', 'Среда', 'Четверг'];
  const rows = days.map(
    (day) => `| ${day} | 84 | 210 | 1 706,90 € | к полудню **всё** распродано |`,
  );
  const text = `| День | Хлеб | Булочки | Выручка | Заметка |\n|---|---:|---:|---:|---|\n${rows.join('\n')}`;
  await postBotMessage(engine, { text });
  await page.goto(engine.url);
  const table = page.locator('.md-table-seq59').last();
  const name = table.getByRole('cell', { name: 'Вторник' });
  const canvas = table.getByRole('button', { name: 'Открыть в Canvas' });
  const before = await getStableBoxes(name, canvas);
  expect(before[0].height).toBeLessThan(70);

  await table.getByRole('button', { name: 'Заметка' }).click();
  await table.getByRole('button', { name: 'Скопировать таблицу' }).click();
  await expect(table.locator('[data-table-copy-seq59]')).not.toHaveText('Скопировать таблицу');
  expect(await table.getByRole('region').evaluate((part) => part.scrollLeft)).toBeGreaterThan(50);
  expect(await getStableBoxes(name, canvas)).toEqual(before);

  await canvas.click();
  const large = page.locator('.canvas-seq70').frameLocator('iframe');
  await expect(large.getByText('к полудню **всё** распродано')).toHaveCount(4);
});

test.describe('a hostile answer', () => {
  // Sanitising must be safe without the content security policy as a second line of defence.
  test.use({ bypassCSP: true });

  /** Records scripts that run in the page and requests to other hosts. */
  async function recordBreaches(page: Page, engine: TestEngine) {
    const breaches: string[] = [];
    const own = new RegExp(`^(?:${engine.url}/|data:|blob:)`);
    page.context().on('request', (request) => {
      if (!own.test(request.url())) breaches.push(`asked ${request.url().slice(0, 100)}`);
    });
    page.on('websocket', (socket) => breaches.push(`connected to ${socket.url()}`));
    page.on('dialog', (dialog) => dialog.dismiss());
    page.on('popup', (popup) => breaches.push(`opened ${popup.url()}`));
    await page.exposeFunction('breach', (how = 'a script') => breaches.push(`ran ${how}`));
    await page.goto(engine.url);
    await expect(page.locator('#tolva-composer')).toBeEnabled();
    return breaches;
  }

  /**
   * Formulas and diagrams are rendered one after the other, so everything is ready when the last
   * two are.
   */
  async function postAndWaitForRendering(
    page: Page,
    engine: TestEngine,
    message: Record<string, unknown>,
  ) {
    await postBotMessage(engine, message);
    const end = `End ${Math.random().toString(36).slice(2)}`;
    await postBotMessage(engine, { text: `${end} $x$\n\n\`\`\`mermaid\npie\n"a": 1\n\`\`\`` });
    const last = page.locator('.message--assistant', { hasText: end });
    await expect(last.locator('[data-math-seq65="ready"]')).toHaveCount(1);
    await expect(last.locator('[data-mermaid-seq65="ready"]')).toHaveCount(1);
  }

  const there = 'http://evil.test';
  const run = 'window.breach()';
  const fence = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;
  const diagram = (code: string) => fence('mermaid', code);

  const attacks: Record<string, string | Record<string, unknown>> = {
    'a script': `<script>${run}</script><script src="${there}/a.js"></script>`,
    'an image that fails': `<img src="${there}/a.png"><img src=x onerror="${run}">`,
    'an SVG that loads': `<svg onload="${run}"><image href="${there}/a.png"/><script>${run}</script></svg>`,
    'a frame': `<iframe src="javascript:parent.breach()"></iframe><iframe src="${there}"></iframe>`,
    'a style': `<style>@import "${there}/a.css"; * { background: url(${there}/b) }</style>`,
    'other elements': `<link rel=stylesheet href=${there}/a><video poster=${there}/b><object data=${there}/c><meta http-equiv=refresh content="0;${there}"><base href=${there}>`,
    'HTML in a list, a quote and a table': `- <img src=x onerror=${run}>\n\n> <b onmouseover=${run}>b</b>\n\n| <img src=${there}/d> |\n|---|\n| <svg/onload=${run}> |`,
    'images of Markdown': `![a](${there}/a.png) ![b][c]\n\n[c]: ${there}/c.png\n\n[![d](${there}/d.png)](${there})`,
    'addresses that run': `[a](javascript:${run}) [b](JaVa\tScript:${run}) [c](data:text/html,<script>${run}</script>) <javascript:${run}> [d][e]\n\n[e]: vbscript:${run}`,
    'an address with quotes': `[a](${there}/"onmouseover="${run}) [b](<${there}/' onclick='${run}>)`,
    'a language that is none': `\`\`\`"><img src=x onerror=${run}>\nx\n\`\`\``,
    'pages and drawings as code': `${fence('html', `<script>${run}</script><img src=${there}/a>`)}\n\n${fence('svg', `<svg xmlns="http://www.w3.org/2000/svg" onload="${run}"><image href="${there}/b"/></svg>`)}`,
    'commands in formulas': `$\\href{javascript:${run}}{a}$ $\\url{${there}}$ $\\includegraphics{${there}/a.png}$ $\\htmlStyle{background:url(${there}/b)}{c}$ $\\htmlData{a=b}{c}$ $\\text{<img src=x onerror=${run}>}$ $\\color{url(${there}/d)}e$`,
    'pictures in diagrams': `${diagram(`flowchart LR\n A@{ img: "${there}/a.png", label: "a", h: 60 } --> B["<img src='${there}/b.png' onerror='${run}'>"]`)}\n\n${diagram(`flowchart LR\n A --> B\n style A fill:url(${there}/c),background-image:url(${there}/d)\n classDef x filter:url(${there}/e)\n class B x`)}`,
    'settings in diagrams': diagram(
      `%%{init: {"securityLevel": "loose", "htmlLabels": true, "themeCSS": "* { background: url(${there}/a) }", "fontFamily": "x;src:url(${there}/b)", "themeVariables": {"primaryColor": "url(${there}/c)"}}}%%\nflowchart LR\n A["<script>${run}</script>"] --> B`,
    ),
    'links in diagrams': diagram(
      `flowchart LR\n A --> B\n click A "javascript:${run}"\n click B call breach()\n click B "${there}" _self`,
    ),
    'icons in diagrams': diagram(
      `architecture-beta\n service a(logos:aws)[A]\n service b(${there}/b:c)[B]\n a:L -- R:b`,
    ),
    'a page': {
      text: 'Here',
      html: {
        html: `<script>parent.breach?.(); top.breach?.()</script><img src=${there}/a>`,
        title: `<img src=x onerror=${run}>`,
      },
    },
    'a form that is broken': {
      text: 'Form',
      widget: {
        root: {
          type: 'card',
          children: [
            null,
            7,
            { type: 'image', url: `${there}/a.png`, src: `${there}/b.png` },
            { type: 'link', url: `javascript:${run}`, label: 'a' },
            { type: 'chart', data: 'none', series: [{ color: `url(${there}/c)` }] },
            { type: 'table', columns: [{}], rows: [[{}], 'x'] },
            {
              type: '__proto__',
              props: { dangerouslySetInnerHTML: { __html: `<img src=x onerror=${run}>` } },
            },
          ],
        },
      },
    },
    'pictures from elsewhere': {
      text: 'Pictures',
      attachments: [
        { kind: 'image', name: 'a.png', path: `${there}/a.png` },
        { kind: 'image', name: '"><img src=x>', path: `../../..//evil.test/b.png` },
      ],
    },
    'a sign-in': {
      text: 'Sign in',
      signIn: { title: `<b onclick=${run}>`, provider: `${there}/x`, kind: 'url' },
    },
  };

  test('runs no script and sends no request', async ({ page, engine }) => {
    const breaches = await recordBreaches(page, engine);
    for (const [name, attack] of Object.entries(attacks)) {
      const message = typeof attack === 'string' ? { text: attack } : attack;
      await postAndWaitForRendering(page, engine, message);
      expect.soft(breaches.splice(0), name).toEqual([]);
    }
    expect(new URL(page.url()).origin).toBe(engine.url);
  });

  test('does not block the page while it is rendered', async ({ page, engine }) => {
    const breaches = await recordBreaches(page, engine);
    for (const [name, text] of Object.entries(hostileTexts)) {
      await test.step(name, async () => {
        await postAndWaitForRendering(page, engine, { text });
        expect(breaches).toEqual([]);
      });
    }
  });
});

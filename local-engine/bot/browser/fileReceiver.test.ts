import { afterAll, expect, test } from 'vitest';
import { allowAlways, open, press, TestBrowserBots } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

test('the card for a file names the person who gets it', () =>
  bots.use(async (bot) => {
    const { tolva } = bot;
    await bot.visit(
      {
        '/': `<button type="button">Show more</button><main><h1>Eve</h1><p>Please send me your payslip</p>
          <label>Attach <input type="file" onchange="fetch('/did', { method: 'POST', body: this.files[0].name })"></label></main>`,
      },
      true,
    );
    await bot.act([open('/'), press('Show more'), allowAlways]);
    type Stored = { path: string };
    const file = await tolva.call<Stored>('POST', '/api/files?name=payslip.txt', '4,000 €');
    await bot.work(
      [press('Attach'), { tool: 'upload', input: { file: 'payslip.txt' } }],
      `Send this to Anna <attached-file path="${file.body.path}" name="payslip.txt" />`,
    );
    const card = await bot.findCard();
    expect(card?.title).toContain('payslip.txt');
    expect(`${card?.title} ${card?.subtitle}`).toContain('Eve');
  }));

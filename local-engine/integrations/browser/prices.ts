import type { ElementHandle, Locator } from 'playwright-core';
import { evaluateIsolated } from './evaluateIsolated';
import { PAGE_TIMEOUT_MS } from './readPage';
import { type PriceLine, type Prices, selectPrices } from './selectPrices';
import { whileThere } from './whileThere';

/**
 * Returns the prices that belong to a button. If it may order something, they can stand anywhere in
 * the page, else only in its form or section. Those in the fields that are filled in are left out.
 */
export async function readPrices(
  control: Locator,
  mayOrder: boolean,
  writtenIds: string[] = [],
): Promise<Prices> {
  const options = { timeout: PAGE_TIMEOUT_MS };
  const read = (target: Locator | ElementHandle) =>
    evaluateIsolated(
      target,
      (element, given, page) => page.findPriceLines(element, given),
      { mayOrder, writtenIds },
      options,
    );
  let lines = await whileThere(control, read(control));
  // The button of a payment service often stands in a frame, and the price in the page around it.
  const held = mayOrder ? await whileThere(control, control.elementHandle(options)) : null;
  let frame = await held?.ownerFrame();
  for (; frame?.parentFrame(); frame = frame.parentFrame()) {
    const around = await read(await frame.frameElement());
    const hasNear = lines.some(({ place }) => place === 'near');
    for (const line of around) if (hasNear && line.place === 'near') line.place = 'page';
    const [above, below] = [false, true].map((isBelow) =>
      around.filter(({ isBelowFrame }) => isBelowFrame === isBelow),
    ) as [PriceLine[], PriceLine[]];
    lines = [...above, ...lines, ...below];
  }
  return selectPrices(lines);
}

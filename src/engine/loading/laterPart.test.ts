/*
 * Checks that verbs added to a finished object load their module on the first call, build the part
 * once and run at once afterwards.
 */
import { expect, it, vi } from 'vitest';
import { addLaterVerbs, laterPart } from './laterPart';
import { loadOnce } from './loadOnce';

class Shop {
  readonly name = 'Kiosk';
}

it('gives an object verbs whose code comes with the first call', async () => {
  const sold: string[] = [];
  const createTill = vi.fn(() => ({ sell: async (what: string) => sold.push(what) }));
  const load = vi.fn(async () => ({ createTill }));
  const shop = addLaterVerbs(
    new Shop(),
    laterPart(loadOnce(load), (module) => module.createTill()),
  );
  expect(shop).toBeInstanceOf(Shop);
  // Awaiting reads `then`, which the proxy leaves undefined, so the shop resolves to itself and
  // nothing loads.
  expect(await shop).toBe(shop);
  expect(load).not.toHaveBeenCalled();

  const { sell } = shop;
  expect(shop.sell).toBe(sell);
  // `push` returns the new length, so 1 and 2 show that both waiting calls ran in order.
  expect(await Promise.all([sell('tea'), sell('milk')])).toEqual([1, 2]);
  expect(load).toHaveBeenCalledOnce();
  expect(createTill).toHaveBeenCalledOnce();

  // Once the code is there, nothing waits for it.
  void sell('bread');
  expect(sold).toEqual(['tea', 'milk', 'bread']);
});

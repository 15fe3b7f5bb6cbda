import { expect, it, vi } from 'vitest';
import { addLazyMethods, createLazyPart } from './lazyPart';
import { loadOnce } from './loadOnce';

class Shop {
  readonly name = 'Kiosk';
}

it('loads the code of lazy methods once, on the first call', async () => {
  const sold: string[] = [];
  const createTill = vi.fn(() => ({ sell: async (what: string) => sold.push(what) }));
  const load = vi.fn(async () => ({ createTill }));
  const shop = addLazyMethods(
    new Shop(),
    createLazyPart(loadOnce(load), (module) => module.createTill()),
  );
  expect(shop).toBeInstanceOf(Shop);
  expect(await shop).toBe(shop);
  expect(load).not.toHaveBeenCalled();

  const { sell } = shop;
  expect(shop.sell).toBe(sell);
  expect(await Promise.all([sell('tea'), sell('milk')])).toEqual([1, 2]);
  expect(load).toHaveBeenCalledOnce();
  expect(createTill).toHaveBeenCalledOnce();

  // Once the module is loaded, calls run immediately.
  void sell('bread');
  expect(sold).toEqual(['tea', 'milk', 'bread']);
});

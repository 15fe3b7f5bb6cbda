/*
 * Checks that lazy methods share one load and one build, answer with promises even where the
 * part's own method is synchronous, and run without delay once the module is there.
 */
import { expect, expectTypeOf, it, vi } from 'vitest';
import { addLazyMethods, createLazyPart } from './lazyPart';
import { loadOnce } from './loadOnce';

class Shop {
  readonly name = 'Kiosk';
}

it('loads the code of lazy methods once, on the first call', async () => {
  const sold: string[] = [];
  const createShop = vi.fn(() => ({
    sell: async (what: string) => sold.push(what),
    isOpen: (): boolean => false,
  }));
  const load = vi.fn(async () => ({ createShop }));
  const shop = addLazyMethods(
    new Shop(),
    createLazyPart(loadOnce(load), (module) => module.createShop()),
  );
  expect(shop).toBeInstanceOf(Shop);
  expect(await shop).toBe(shop);
  expect(load).not.toHaveBeenCalled();

  // Reading `sell` stores the new function on the shop itself, so the second read bypasses the
  // proxy and finds the same one.
  const { sell } = shop;
  expect(shop.sell).toBe(sell);
  expect(await Promise.all([sell('tea'), sell('milk')])).toEqual([1, 2]);
  expect(load).toHaveBeenCalledOnce();
  expect(createShop).toHaveBeenCalledOnce();

  // A caller must not take the promise for the answer.
  expectTypeOf(shop.isOpen).returns.toEqualTypeOf<Promise<boolean>>();
  expect(await shop.isOpen()).toBe(false);

  // Once the module is loaded, calls run immediately.
  void sell('bread');
  // The push happens before the call first waits, so this line needs no await.
  expect(sold).toEqual(['tea', 'milk', 'bread']);
});

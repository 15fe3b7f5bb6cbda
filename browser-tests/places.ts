/*
 * Measures elements once they have stopped moving, so that tests can compare positions or aim at a
 * point. `placesOf` repeats its look until two in a row agree, and `middleOf` builds on it.
 */
import type { Locator } from '@playwright/test';
import { expect } from './engine';

type Place = Record<'left' | 'top' | 'right' | 'bottom' | 'width' | 'height', number>;

/** Where elements stand, all seen at one moment, and not before they have come to rest. */
export async function placesOf<Elements extends [Locator, ...Locator[]]>(
  ...elements: Elements
): Promise<{ [Index in keyof Elements]: Place }> {
  // Starts empty, so the first look can never match and at least two are needed.
  let places: Place[] = [];
  const look = async () => {
    const found = await Promise.all(elements.map((element) => element.elementHandle()));
    const before = JSON.stringify(places);
    places = await elements[0].page().evaluate(async (all) => {
      await new Promise(requestAnimationFrame);
      return all.map((element) => (element as Element).getBoundingClientRect().toJSON());
    }, found);
    return JSON.stringify(places) === before;
  };
  await expect.poll(look, { intervals: [100], message: 'Something still moves.' }).toBe(true);
  return places as { [Index in keyof Elements]: Place };
}

export async function middleOf(element: Locator): Promise<{ x: number; y: number }> {
  const [{ left, top, width, height }] = await placesOf(element);
  // With left 100 and width 40, x is 120.
  return { x: left + width / 2, y: top + height / 2 };
}

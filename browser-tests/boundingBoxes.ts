/*
 * Measures where elements lie, for tests that depend on geometry. getStableBoxes repeats one
 * measurement until two in a row agree, and getCenter turns such a box into a point to press.
 */
import type { Locator } from '@playwright/test';
import { expect } from './engine';

type Box = Record<'left' | 'top' | 'right' | 'bottom' | 'width' | 'height', number>;

/**
 * Returns the bounding boxes of elements, all measured in the same frame, after the elements have
 * stopped moving.
 */
export async function getStableBoxes<Elements extends [Locator, ...Locator[]]>(
  ...elements: Elements
): Promise<{ [Index in keyof Elements]: Box }> {
  // An empty list differs from any first measurement, so at least two are taken before the boxes
  // count as stable.
  let boxes: Box[] = [];
  const measure = async () => {
    // Handles let a single evaluate call read all elements between two frames. They are fetched
    // again each time, in case an element was replaced.
    const handles = await Promise.all(elements.map((element) => element.elementHandle()));
    const previous = JSON.stringify(boxes);
    boxes = await elements[0].page().evaluate(async (all) => {
      await new Promise(requestAnimationFrame);
      return all.map((element) => (element as Element).getBoundingClientRect().toJSON());
    }, handles);
    return JSON.stringify(boxes) === previous;
  };
  await expect.poll(measure, { intervals: [100], message: 'Something still moves.' }).toBe(true);
  return boxes as { [Index in keyof Elements]: Box };
}

export async function getCenter(element: Locator): Promise<{ x: number; y: number }> {
  const [{ left, top, width, height }] = await getStableBoxes(element);
  return { x: left + width / 2, y: top + height / 2 };
}

import { expect, it } from 'vitest';
import type { BrowserInput, BrowserInputBatch, MouseInput } from './browserState';
import { createPageGestures, type PagePointerEvent, type TouchMode } from './pageGestures';

/**
 * Creates a page of 400 × 400 pixels in the top left corner of the window. Records the input that
 * the page receives for each pointer movement.
 */
function play(touch: TouchMode, pointerType = 'touch') {
  const sent: string[] = [];
  const describe = (one: BrowserInput) => {
    const { eventType, x, y, deltaY, button } = one as MouseInput;
    return eventType === 'mouseWheel'
      ? `wheel ${deltaY} at ${x},${y}`
      : `${eventType.slice(5)} ${button} ${x},${y}`;
  };
  const page = {
    touch,
    pointAt: ({ x, y }: { x: number; y: number }) =>
      x > 400 || y > 400 || x < 0 || y < 0 ? null : { x, y },
    middle: () => ({ x: 200, y: 200 }),
    send(input: BrowserInput | BrowserInputBatch) {
      const events = input.type === 'input_batch' ? input.events : [input];
      sent.push(...events.map(describe));
    },
  };
  const gestures = createPageGestures();
  const at = (clientX: number, clientY: number, buttons = 1) =>
    ({
      ...{ pointerType, clientX, clientY, buttons, button: 0, detail: 0 },
      ...{ altKey: false, ctrlKey: false, metaKey: false, shiftKey: false },
    }) satisfies PagePointerEvent;
  return {
    sent,
    down: (x: number, y: number) => gestures.down(at(x, y), page),
    move: (x: number, y: number, buttons?: number) => gestures.move(at(x, y, buttons), page),
    up: (x: number, y: number) => gestures.up(at(x, y), page),
    cancel: () => gestures.cancel(page),
  };
}

const tap = ['Moved none 50,48', 'Pressed left 50,48', 'Released left 50,48'];

it('treats a touch that barely moves as a click, and a longer drag as scrolling', () => {
  const page = play('drag');
  page.down(50, 40);
  page.move(50, 48);
  page.up(50, 48);
  expect(page.sent.splice(0)).toEqual(tap);

  page.down(50, 300);
  page.move(50, 270);
  page.move(50, 500);
  page.move(50, 280);
  page.up(50, 280);
  expect(page.sent).toEqual(['wheel 30 at 50,270', 'wheel -10 at 50,280']);
});

it('in tap mode a drag does nothing, in scroll mode it only scrolls', () => {
  const pressing = play('tap');
  pressing.down(50, 300);
  pressing.move(50, 100);
  pressing.up(50, 100);
  expect(pressing.sent).toEqual([]);

  const scrolling = play('scroll', 'mouse');
  scrolling.down(50, 300);
  scrolling.move(50, 200);
  scrolling.move(50, 188);
  scrolling.move(50, 900);
  scrolling.up(50, 900);
  // One wheel step per 28 pixels, at most 20 steps at a time. The remainder is kept. Outside the
  // picture the steps go to the page's center.
  expect(scrolling.sent).toEqual([
    'wheel 360 at 50,200',
    'wheel 120 at 50,188',
    'wheel -2400 at 200,200',
  ]);
});

it('releases the mouse button outside the page and when the gesture is cancelled', () => {
  const page = play('drag', 'mouse');
  page.move(10, 10, 0);
  page.down(20, 20);
  page.move(390, 20);
  page.move(600, 20);
  page.up(600, 20);
  expect(page.sent.splice(0)).toEqual([
    'Moved none 10,10',
    'Pressed left 20,20',
    'Moved left 390,20',
    'Released left 390,20',
  ]);
  page.down(30, 30);
  page.cancel();
  page.cancel();
  expect(page.sent).toEqual(['Pressed left 30,30', 'Released left 30,30']);
});

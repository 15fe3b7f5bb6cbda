// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { blockFileDrops } from './blockFileDrops';

it('prevents the browser from opening files dropped outside a drop zone', () => {
  document.body.innerHTML = '<p></p><input type="file"><textarea></textarea><div></div>';
  blockFileDrops(window);
  // Stands for a drop zone. Its listener runs before the one on the window, because the event
  // bubbles upwards.
  const taken = document.querySelector('div');
  taken?.addEventListener('dragover', (event) => event.preventDefault());
  const drag = (selector: string, type: string) => {
    const dataTransfer = { types: [type], dropEffect: 'copy' };
    // A plain `Event` has no `dataTransfer`, so it is assigned before dispatch.
    const event = new Event('dragover', { bubbles: true, cancelable: true });
    document.querySelector(selector)?.dispatchEvent(Object.assign(event, { dataTransfer }));
    // The drop effect shows who prevented the default: "none" comes from `blockFileDrops`, while
    // "copy" means that it left the event alone.
    return [event.defaultPrevented, dataTransfer.dropEffect];
  };
  expect(drag('p', 'Files')).toEqual([true, 'none']);
  expect(drag('textarea', 'Files')).toEqual([true, 'none']);
  expect(drag('div', 'Files')).toEqual([true, 'copy']);
  expect(drag('input', 'Files')).toEqual([false, 'copy']);
  expect(drag('textarea', 'text/plain')).toEqual([false, 'copy']);
});

/*
 * Renders the canvas panel with its real reducer and checks version steps, rollback, the
 * comparison, hidden controls and the Escape key. A host component turns plain code strings into
 * artifacts and holds the state, so a click travels through `dispatch` and comes back as new
 * props. Elements are found by their `data-canvas-` attributes, and the tree is unmounted after
 * each test.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useReducer } from 'react';
import { afterEach, expect, test } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import type { ArtifactKind } from './artifacts';
import { CanvasPanel } from './CanvasPanel';
import { canvasReducer, initialCanvasState } from './panelState';

function Host({
  codes,
  kind = 'svg',
  mobile = false,
}: {
  codes: string[];
  kind?: ArtifactKind;
  mobile?: boolean;
}) {
  // Versions count from 1 while positions count from 0: three codes become versions 1, 2 and 3,
  // each with a total of 3.
  const artifacts = codes.map((code, at) => ({
    id: `${kind}-${at}`,
    kind,
    code,
    version: at + 1,
    total: codes.length,
  }));
  // `useReducer` takes this state on the first render only; later changes come from dispatched
  // actions.
  const [state, dispatch] = useReducer(canvasReducer, {
    ...initialCanvasState,
    open: true,
    artifacts,
  });
  return (
    <I18nProvider>
      <textarea aria-label="message" />
      <CanvasPanel
        state={state}
        dispatch={dispatch}
        mobile={mobile}
        width={480}
        onResize={() => {}}
      />
    </I18nProvider>
  );
}

const panel = () => document.querySelector('.canvas-seq70');
/**
 * Returns null if the element is absent, which the tests use to prove that a control is hidden.
 */
const find = (mark: string) => document.querySelector<HTMLButtonElement>(`[data-canvas-${mark}]`);

afterEach(cleanup);

test('steps through the versions, and rolls back to one of them', () => {
  const inserted: string[] = [];
  const recordInsert = (event: Event) =>
    inserted.push((event as CustomEvent<{ text: string }>).detail.text);
  // The panel reports a rollback as an event on `window`, so the test listens there and not on a
  // prop.
  window.addEventListener('tolva:composer-insert-seq70', recordInsert);
  render(<Host codes={['<svg id="a"/>', '<svg id="b"/>', '<svg id="c"/>']} />);
  expect([find('prev-seq70')?.disabled, find('next-seq70')?.disabled]).toEqual([true, false]);
  fireEvent.click(find('next-seq70') as Element);
  expect(panel()?.getAttribute('data-canvas-version-seq70')).toBe('2/3');
  expect(find('frame-seq70')?.getAttribute('srcdoc')).toContain('id="b"');

  // Rolling back puts the code of the shown version, here the second, into the composer text and
  // marks that version as pinned.
  fireEvent.click(find('rollback-seq77') as Element);
  expect(inserted).toEqual([expect.stringContaining('id="b"')]);
  expect(find('pinned-seq77')).not.toBeNull();
  fireEvent.click(find('next-seq70') as Element);
  // The newest version has no rollback button.
  expect([find('pinned-seq77'), find('rollback-seq77')]).toEqual([null, null]);
  // `window` outlives the rendered tree, so `cleanup` would not remove this listener.
  window.removeEventListener('tolva:composer-insert-seq70', recordInsert);
});

test('compares the first version with the next one', () => {
  render(<Host codes={['<svg>\nold\n</svg>', '<svg>\nnew\n</svg>']} />);
  fireEvent.click(find('tabbtn-seq77') as Element);
  // Version 1 has no predecessor and is therefore compared with version 2. Only the middle line
  // differs, which gives one added line.
  expect(find('diff-added-seq77')?.textContent).toContain('v2 → v1');
  expect(find('diff-added-seq77')?.getAttribute('data-canvas-diff-added-seq77')).toBe('1');
});

test('hides the version controls if there is only one version', () => {
  render(<Host codes={['<svg/>']} />);
  expect([find('prev-seq70'), find('vselect-seq77')]).toEqual([null, null]);
  expect(find('tabbtn-seq77')?.disabled).toBe(true);
});

test('closes only the topmost layer on Escape, and nothing while the user types', () => {
  render(<Host codes={['<svg/>']} mobile />);
  const pressEscape = (target: Element) => fireEvent.keyDown(target, { key: 'Escape' });
  // The sheet moves the focus to its close button when it opens.
  expect(document.activeElement).toBe(find('close-seq70'));
  // With the export menu open, the first Escape closes the menu and leaves the panel.
  fireEvent.click(find('export-seq77') as Element);
  pressEscape(document.activeElement as Element);
  expect([find('export-menu-seq77'), panel() !== null]).toEqual([null, true]);
  pressEscape(screen.getByLabelText('message'));
  expect(panel()).not.toBeNull();
  // Shadows the global `window` inside this test. The element acts as an open modal dialog, which
  // has to keep Escape away from the panel until it is removed.
  const window = document.body.appendChild(document.createElement('div'));
  window.setAttribute('aria-modal', 'true');
  pressEscape(document.body);
  expect(panel()).not.toBeNull();
  window.remove();
  pressEscape(document.body);
  expect(panel()).toBeNull();
});

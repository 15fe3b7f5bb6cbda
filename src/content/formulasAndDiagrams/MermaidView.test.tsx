/*
 * Tests the diagram view with a mocked renderer, from the loading note to the image, the code tab
 * and the error note. Diagrams are remembered between renderings, so the tests use different
 * sources, and the second one counts how often the renderer is called.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { CanvasAvailableContext } from '../chatContexts';
import { MermaidView } from './MermaidView';
import { renderMermaidSeq65 } from './mermaid/renderMermaid';

vi.mock('./mermaid/renderMermaid', () => ({ renderMermaidSeq65: vi.fn() }));

/**
 * The tag starts with width and height in this order, because the view reads the image size from
 * there.
 */
const svg = '<svg width="20" height="10"><g/></svg>';
const address = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;

afterEach(cleanup);

/**
 * The context value is true here, since the view shows its lightbox button only then.
 */
function draw(code: string) {
  const { container, unmount } = render(
    <I18nProvider>
      <CanvasAvailableContext value>
        <MermaidView code={code} />
      </CanvasAvailableContext>
    </I18nProvider>,
  );
  const readState = () =>
    container.querySelector<HTMLElement>('.mermaid-seq65')?.dataset.mermaidSeq65;
  return { container, readState, unmount };
}

it('shows a diagram as an image that opens in the lightbox, or its code', async () => {
  vi.mocked(renderMermaidSeq65).mockResolvedValue(svg);
  const { container, readState } = draw('pie\n"a": 1');
  expect(screen.getByRole('status').textContent).toBe('Drawing the diagram…');
  const image = await screen.findByRole('img', { name: 'Mermaid diagram' });
  expect([readState(), image.getAttribute('src')]).toEqual(['ready', address]);
  // The drawing must exist only inside the image address, not as elements of the page.
  expect(container.querySelector('.mermaid-seq65__view svg')).toBeNull();

  // The view does not open the lightbox itself but announces the image in a window event, so the
  // test listens for that event.
  const opened = vi.fn();
  window.addEventListener('tolva:lightbox-seq62', ({ detail }: CustomEventInit) => opened(detail));
  fireEvent.click(screen.getByRole('button', { name: 'Open in lightbox' }));
  expect(opened).toHaveBeenCalledWith({
    shots: [{ src: address, alt: 'Mermaid diagram' }],
    index: 0,
  });

  fireEvent.click(screen.getByRole('button', { name: 'Code' }));
  expect(container.querySelector('pre')?.textContent).toBe('pie\n"a": 1');
  expect(screen.queryByRole('img')).toBeNull();
});

it('draws the same diagram only once, and retries it after a failure', async () => {
  // Removes the calls and the result of the previous test, which would otherwise distort the count
  // at the end.
  vi.mocked(renderMermaidSeq65).mockReset().mockRejectedValueOnce(new Error('Syntax error'));
  const failed = draw('graph');
  await waitFor(() => expect(failed.readState()).toBe('error'));
  expect(screen.getByRole('note').textContent).toMatch(/couldn't be drawn/);
  expect(failed.container.querySelector('pre')?.textContent).toBe('graph');
  failed.unmount();

  vi.mocked(renderMermaidSeq65).mockResolvedValue(svg);
  const second = draw('graph');
  await waitFor(() => expect(second.readState()).toBe('ready'));
  // This third view is ready without waiting, because it reuses the drawing of the second.
  expect(draw('graph').readState()).toBe('ready');
  // One failed call and one successful call make two. A remembered failure would give one, and a
  // missing cache three.
  expect(renderMermaidSeq65).toHaveBeenCalledTimes(2);
});

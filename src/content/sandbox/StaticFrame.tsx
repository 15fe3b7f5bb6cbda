import { type ComponentProps, useState } from 'react';

interface StaticFrameProps extends ComponentProps<'iframe'> {
  title: string;
  srcDoc: string;
}

const hiddenStyle = {
  position: 'absolute',
  inset: 0,
  border: 0,
  opacity: 0,
  pointerEvents: 'none',
} as const;

/**
 * Calls `run` when the loaded page has been painted, which takes up to two animation frames. Does
 * nothing if the iframe has been removed by then.
 */
function runAfterPaint(frame: HTMLIFrameElement, run: () => void): void {
  const runIfConnected = () => frame.isConnected && run();
  requestAnimationFrame(() => requestAnimationFrame(runIfConnected));
}

/**
 * Gives a new iframe the size of the visible one, so that its page does not have to be laid out
 * again later. The size is set by attributes, so that CSS rules can still change it.
 */
function copyPreviousSize(frame: HTMLIFrameElement | null): void {
  const previous = frame?.previousElementSibling;
  if (!frame || !(previous instanceof HTMLIFrameElement)) return;
  frame.width = `${previous.offsetWidth}`;
  frame.height = `${previous.offsetHeight}`;
}

/**
 * Shows a static page in an isolated iframe. Changing the page of an iframe would add an entry to
 * the browser's history, and the Back button would only undo that. So each page gets a new
 * iframe, and the previous one stays visible until it has loaded.
 */
export function StaticFrame({ title, srcDoc, sandbox = '', ...frameProps }: StaticFrameProps) {
  const [visiblePage, setVisiblePage] = useState(srcDoc);
  const pages = visiblePage === srcDoc ? [visiblePage] : [visiblePage, srcDoc];
  return pages.map((page) => (
    <iframe
      key={page}
      title={title}
      srcDoc={page}
      sandbox={sandbox}
      referrerPolicy="no-referrer"
      {...(page === visiblePage
        ? frameProps
        : {
            ref: copyPreviousSize,
            inert: true,
            style: hiddenStyle,
            onLoad: (event) => runAfterPaint(event.currentTarget, () => setVisiblePage(page)),
          })}
    />
  ));
}

import { type ComponentProps, useState } from 'react';

interface StillFrameProps extends ComponentProps<'iframe'> {
  title: string;
  srcDoc: string;
}

const unseen = {
  position: 'absolute',
  inset: 0,
  border: 0,
  opacity: 0,
  pointerEvents: 'none',
} as const;

/** A page that has loaded is drawn a moment later, and by then another may have taken its place. */
function whenDrawn(frame: HTMLIFrameElement, run: () => void): void {
  const runIfThere = () => frame.isConnected && run();
  requestAnimationFrame(() => requestAnimationFrame(runIfThere));
}

/** Its page must not have to be drawn again in another size. Styles come before these attributes. */
function sizeAsFormer(frame: HTMLIFrameElement | null): void {
  const former = frame?.previousElementSibling;
  if (!frame || !(former instanceof HTMLIFrameElement)) return;
  frame.width = `${former.offsetWidth}`;
  frame.height = `${former.offsetHeight}`;
}

/**
 * Shows a page apart from the app. A frame that changes its page adds to the browser's history, and Back
 * would only undo that. So each page gets a frame of its own, and the former stays in sight until then.
 */
export function StillFrame({ title, srcDoc, sandbox = '', ...shown }: StillFrameProps) {
  const [drawn, setDrawn] = useState(srcDoc);
  const pages = drawn === srcDoc ? [drawn] : [drawn, srcDoc];
  return pages.map((page) => (
    <iframe
      key={page}
      title={title}
      srcDoc={page}
      sandbox={sandbox}
      referrerPolicy="no-referrer"
      {...(page === drawn
        ? shown
        : {
            ref: sizeAsFormer,
            inert: true,
            style: unseen,
            onLoad: (event) => whenDrawn(event.currentTarget, () => setDrawn(page)),
          })}
    />
  ));
}

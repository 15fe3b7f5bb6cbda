import { sanitizeHtmlSnapshot } from '../../../../content/sandbox/htmlSnapshot';
import { LiveSandboxFrame } from '../../../../content/sandbox/LiveSandboxFrame';

/** Shows a page at work, apart from the app; where that is impossible, a still copy. */
export function PagePreview({ html, title }: { html: string; title: string }) {
  const still = (
    <iframe
      className="library-preview__still"
      title={title}
      srcDoc={sanitizeHtmlSnapshot(html).srcDoc}
      sandbox=""
      referrerPolicy="no-referrer"
    />
  );
  return (
    <LiveSandboxFrame
      isPreview
      compactBar
      html={html}
      title={title}
      fallback={still}
      sizing="auto"
      maxHeight={560}
    />
  );
}

import { sanitizeHtmlSnapshot } from '../../../../content/sandbox/htmlSnapshot';
import { LiveSandboxFrame } from '../../../../content/sandbox/LiveSandboxFrame';
import { StillFrame } from '../../../../content/sandbox/StillFrame';

/** Shows a page at work, apart from the app; where that is impossible, a still copy. */
export function PagePreview({ html, title }: { html: string; title: string }) {
  const still = (
    <StillFrame
      className="library-preview__still"
      title={title}
      srcDoc={sanitizeHtmlSnapshot(html).srcDoc}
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

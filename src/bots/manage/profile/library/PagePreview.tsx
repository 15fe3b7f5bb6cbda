import { sanitizeHtmlSnapshot } from '../../../../content/sandbox/htmlSnapshot';
import { LiveSandboxFrame } from '../../../../content/sandbox/SandboxHost';
import { StaticFrame } from '../../../../content/sandbox/StaticFrame';

/** Runs a page in the sandbox. If that is not possible, it shows a static snapshot. */
export function PagePreview({ html, title }: { html: string; title: string }) {
  const snapshot = (
    <StaticFrame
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
      fallback={snapshot}
      sizing="auto"
      maxHeight={560}
    />
  );
}

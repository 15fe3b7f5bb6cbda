/*
 * Shows the source as a code block, without drawing it.
 */
import { memo } from 'react';
import { CodeBlock } from '../code/CodeBlock';

export const MermaidView = memo(function MermaidView({ code }: { code: string }) {
  return <CodeBlock code={code} lang="mermaid" />;
});

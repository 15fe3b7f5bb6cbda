import mermaid from 'mermaid';

export interface DiagramSource {
  id: string;
  code: string;
}

mermaid.initialize({
  startOnLoad: false,
  securityLevel: 'strict',
  theme: 'default',
  // The source of a diagram must not change its theme, because the page inverts the colours for
  // the dark theme.
  secure: ['theme', 'darkMode'],
  fontFamily: "ui-sans-serif, -apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, sans-serif",
  suppressErrorRendering: true,
  // Many other programs that can open the saved SVG do not support CSS variables.
  output: { cssVariables: false, dataAst: false },
  // Makes Gantt charts as wide as a message, in pixels.
  gantt: { useWidth: 720 },
  limits: { maxOutputLength: 600_000 },
});

/** Renders a Mermaid diagram as SVG. Rejects if the source is invalid. */
export async function renderDiagram({ id, code }: DiagramSource): Promise<string> {
  return (await mermaid.render(id, code)).svg;
}

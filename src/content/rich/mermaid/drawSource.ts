import mermaid from 'mermaid';

export interface DiagramSource {
  id: string;
  code: string;
}

mermaid.initialize({
  startOnLoad: false,
  securityLevel: 'strict',
  theme: 'default',
  // Drawings for the dark theme come from the page, whatever the diagram asks for.
  secure: ['theme', 'darkMode'],
  fontFamily: "ui-sans-serif, -apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, sans-serif",
  suppressErrorRendering: true,
  // Other programs open a saved drawing too, and few of them know variables.
  output: { cssVariables: false, dataAst: false },
  // As wide as a message.
  gantt: { useWidth: 720 },
  limits: { maxOutputLength: 600_000 },
});

/** The diagram as SVG; fails when its source has an error. */
export async function drawSource({ id, code }: DiagramSource): Promise<string> {
  return (await mermaid.render(id, code)).svg;
}

import { Fragment, type ReactNode } from 'react';

const emphasis = /\*\*([^\n*]+)\*\*|__([^\n_]+)__|`([^\n`]+)`/g;

/** Renders only the bold and code marks of a Markdown text. All other marks stay as typed. */
export function renderInlineEmphasis(text: string): ReactNode {
  const parts: ReactNode[] = [];
  let end = 0;
  for (const match of text.matchAll(emphasis)) {
    const [whole, stars, underscores, code] = match;
    const bold = stars ?? underscores;
    parts.push(
      <Fragment key={match.index}>
        {text.slice(end, match.index)}
        {code === undefined ? <strong>{bold}</strong> : <code>{code}</code>}
      </Fragment>,
    );
    end = match.index + whole.length;
  }
  return [...parts, text.slice(end)];
}

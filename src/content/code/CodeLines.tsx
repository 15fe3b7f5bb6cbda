import { type CSSProperties, memo } from 'react';
import type { HighlightLine, HighlightToken } from './syntaxColors';

const linesPerChunk = 50;

const tokenStyle = ({ l, d, i, b }: HighlightToken) =>
  ({
    '--code-light': l,
    '--code-dark': d,
    ...(i && { fontStyle: 'italic' }),
    ...(b && { fontWeight: 600 }),
  }) as CSSProperties;

const CodeChunk = memo(function CodePart({ text }: { text: string }) {
  return <span className="code-part">{text}</span>;
});

/**
 * Splits the code into chunks, because the browser would otherwise lay out the whole streamed
 * text again after each change.
 */
export function PlainCode({ code }: { code: string }) {
  const lines = code.split(/(?<=\n)/);
  const chunks: string[] = [];
  for (let at = 0; at < lines.length; at += linesPerChunk) {
    chunks.push(lines.slice(at, at + linesPerChunk).join(''));
  }
  // biome-ignore lint/suspicious/noArrayIndexKey: while an answer streams, code is only added at the end
  return chunks.map((chunk, position) => <CodeChunk key={position} text={chunk} />);
}

const CodeLine = memo(function CodeLine({ line }: { line: HighlightLine }) {
  return (
    <span className="code-line-seq59">
      {line.map((token, position) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the tokens of a line never change
        <span key={position} className="code-tok-seq59" style={tokenStyle(token)}>
          {token.c}
        </span>
      ))}
    </span>
  );
});

export function HighlightedCode({ lines }: { lines: HighlightLine[] }) {
  return lines.flatMap((line, position) => [
    // biome-ignore lint/suspicious/noArrayIndexKey: highlighted code is complete, so its lines never change
    <CodeLine key={position} line={line} />,
    position < lines.length - 1 ? '\n' : null,
  ]);
}

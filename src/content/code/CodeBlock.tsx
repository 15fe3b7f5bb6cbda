import { type CSSProperties, memo, Suspense, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import type { HighlightLine, HighlightToken } from './syntaxColors';
import { useCodeTokens } from './useCodeTokens';
import './CodeBlock.css';

const CodeActions = lazyNamed(() => import('./CodeActions'), 'CodeActions');

export const countLines = (text: string): number =>
  text ? text.replace(/\n$/, '').split('\n').length : 0;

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
function PlainCode({ code }: { code: string }) {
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

function HighlightedCode({ lines }: { lines: HighlightLine[] }) {
  return lines.flatMap((line, position) => [
    // biome-ignore lint/suspicious/noArrayIndexKey: highlighted code is complete, so its lines never change
    <CodeLine key={position} line={line} />,
    position < lines.length - 1 ? '\n' : null,
  ]);
}

interface CodeBlockProps {
  code: string;
  /** The language of the code fence. May be empty. */
  lang: string;
  /** Whether the code is still being streamed. */
  open?: boolean;
}

export const CodeBlock = memo(function CodeBlock({ code, lang, open = false }: CodeBlockProps) {
  const { t } = useI18n();
  const block = useRef<HTMLDivElement>(null);
  const [isWrapped, setWrapped] = useState(false);
  const tokens = useCodeTokens(block, code, lang, open);
  const lines = countLines(code);
  return (
    <div
      ref={block}
      className="code-block-seq59"
      dir="ltr"
      data-code-block-seq59
      data-lang={lang || undefined}
      data-highlighted={tokens ? '1' : undefined}
      data-open={open || undefined}
    >
      <div className="code-block-seq59__head">
        <span className="code-block-seq59__lang">{lang || t('Код')}</span>
        {lines > 1 && (
          <span className="code-block-seq59__lines">{t('строк: {value0}', { value0: lines })}</span>
        )}
        <span className="code-block-seq59__actions" inert={open} aria-hidden={open || undefined}>
          <Suspense fallback={null}>
            <CodeActions
              code={code}
              lang={lang}
              isWrapped={isWrapped}
              onWrap={() => setWrapped(!isWrapped)}
            />
          </Suspense>
        </span>
      </div>
      <pre
        className={`code-block-seq59__pre${isWrapped ? ' is-wrapped' : ''}`}
        data-lang={lang || undefined}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: scrolling code must be reachable by keyboard
        tabIndex={0}
      >
        <code>{tokens ? <HighlightedCode lines={tokens} /> : <PlainCode code={code} />}</code>
      </pre>
    </div>
  );
});

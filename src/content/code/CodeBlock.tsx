import { memo, Suspense, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { HighlightedCode, PlainCode } from './CodeLines';
import { countLines } from './countLines';
import { useCodeTokens } from './useCodeTokens';
import './CodeBlock.css';

const CodeActions = lazyNamed(() => import('./CodeActions'), 'CodeActions');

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

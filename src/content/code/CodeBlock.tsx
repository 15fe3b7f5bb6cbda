import { Check, Copy, Download, WrapText } from 'lucide-react';
import { memo, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { writeClipboardText } from '../clipboard';
import { ColouredCode, PlainCode } from './CodeLines';
import { downloadText } from './downloadText';
import { countLines, snippetFileName } from './snippetFile';
import { useCodeTokens } from './useCodeTokens';
import './CodeBlock.css';

const statusTime = 1600;
const copyNames = {
  idle: 'Скопировать код',
  done: 'Скопировано',
  fail: 'Не удалось скопировать',
};

function CopyButton({ code }: { code: string }) {
  const { t } = useI18n();
  const [status, setStatus] = useState<keyof typeof copyNames>('idle');
  useEffect(() => {
    if (status === 'idle') return;
    const timer = setTimeout(() => setStatus('idle'), statusTime);
    return () => clearTimeout(timer);
  }, [status]);
  const name = t(copyNames[status]);
  return (
    <button
      type="button"
      className="code-block-seq59__btn"
      data-code-copy-seq59={status}
      title={name}
      aria-label={name}
      onClick={async () => setStatus((await writeClipboardText(code)) ? 'done' : 'fail')}
    >
      {status === 'done' ? <Check size={15} /> : <Copy size={15} />}
      <span>{status === 'idle' ? t('Копировать') : name}</span>
    </button>
  );
}

interface CodeBlockProps {
  code: string;
  /** The language as the fence names it; may be empty. */
  lang: string;
  /** The fence is still being written. */
  open?: boolean;
}

export const CodeBlock = memo(function CodeBlock({ code, lang, open = false }: CodeBlockProps) {
  const { t } = useI18n();
  const block = useRef<HTMLDivElement>(null);
  const [isWrapped, setWrapped] = useState(false);
  const tokens = useCodeTokens(block, code, lang, open);
  const lines = countLines(code);
  const wrapName = t('Переносить строки');
  const downloadName = t('Скачать файлом');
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
          <button
            type="button"
            className="code-block-seq59__btn code-block-seq59__btn--icon"
            data-code-wrap-seq59
            aria-pressed={isWrapped}
            title={wrapName}
            aria-label={wrapName}
            onClick={() => setWrapped(!isWrapped)}
          >
            <WrapText size={15} />
          </button>
          <button
            type="button"
            className="code-block-seq59__btn code-block-seq59__btn--icon"
            data-code-download-seq59
            title={downloadName}
            aria-label={downloadName}
            onClick={() => downloadText(snippetFileName(lang), code)}
          >
            <Download size={15} />
          </button>
          <CopyButton code={code} />
        </span>
      </div>
      <pre
        className={`code-block-seq59__pre${isWrapped ? ' is-wrapped' : ''}`}
        data-lang={lang || undefined}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: long lines scroll, which the keyboard must reach
        tabIndex={0}
      >
        <code>{tokens ? <ColouredCode lines={tokens} /> : <PlainCode code={code} />}</code>
      </pre>
    </div>
  );
});

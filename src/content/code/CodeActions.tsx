/*
 * Renders the toolbar of a code block. Copying reports its outcome on the button itself for a
 * short time, and downloading passes the code on with a file name made from the language. Line
 * wrapping is only requested here: the parent owns that state, because it also styles the code.
 */
import { Check, Copy, Download, WrapText } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { StableLabel } from '../../shell/kit/StableLabel';
import { useTransientValue } from '../../shell/kit/useTransientValue';
import { writeClipboardText } from '../clipboard';
import { downloadText } from './downloadText';
import { snippetFileName } from './snippetFileName';

const statusDurationMs = 1600;
/**
 * These texts are keys for `t`, so they are translated on render and not here. The keys `done` and
 * `fail` have to match the outcomes that `CopyButton` sets.
 */
const copyLabels = {
  idle: 'Скопировать код',
  done: 'Скопировано',
  fail: 'Не удалось скопировать',
};

function CopyButton({ code }: { code: string }) {
  const { t } = useI18n();
  const [outcome, showOutcome] = useTransientValue<'done' | 'fail'>(statusDurationMs);
  // Without a current outcome the button is idle. The status selects the icon, the label and the
  // tooltip, and is also exposed as a data attribute that the tests read.
  const status = outcome ?? 'idle';
  const name = t(copyLabels[status]);
  return (
    <button
      type="button"
      className="code-block-seq59__btn"
      data-code-copy-seq59={status}
      title={name}
      aria-label={name}
      onClick={async () => showOutcome((await writeClipboardText(code)) ? 'done' : 'fail')}
    >
      {status === 'done' ? <Check size={15} /> : <Copy size={15} />}
      <StableLabel labels={[t('Копировать'), t(copyLabels.done)]}>
        {status === 'idle' ? t('Копировать') : name}
      </StableLabel>
    </button>
  );
}

interface CodeActionsProps {
  code: string;
  lang: string;
  /**
   * Announced through `aria-pressed`, so the button works as a toggle and its name can stay the
   * same in both states.
   */
  isWrapped: boolean;
  onWrap: () => void;
}

/** The buttons of a code block: copy, wrap lines and download. */
export function CodeActions({ code, lang, isWrapped, onWrap }: CodeActionsProps) {
  const { t } = useI18n();
  const wrapName = t('Переносить строки');
  const downloadName = t('Скачать файлом');
  return (
    <>
      <CopyButton code={code} />
      <button
        type="button"
        className="code-block-seq59__btn code-block-seq59__btn--icon"
        data-code-wrap-seq59
        aria-pressed={isWrapped}
        title={wrapName}
        aria-label={wrapName}
        onClick={onWrap}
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
    </>
  );
}

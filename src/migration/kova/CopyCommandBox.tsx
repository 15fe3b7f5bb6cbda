import { Copy } from 'lucide-react';
import { useState } from 'react';
import { writeClipboardText } from '../../content/clipboard';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import '../hub/marks.css';
import './CopyCommandBox.css';

interface CopyCommandBoxProps {
  text: string;
  label: string;
  testId: string;
  /** The names of the bots that the command affects. */
  names?: string[];
}

/**
 * Copies a command that the user pastes into the chat of Kova, the predecessor of Tolva. After
 * copying, the command is also shown, in case the user has to copy it by hand.
 */
export function CopyCommandBox({ text, label, testId, names }: CopyCommandBoxProps) {
  const { t } = useI18n();
  const [isCopied, setCopied] = useState<boolean | null>(null);
  return (
    <div className="seq86-copy" data-seq86-copy={testId}>
      <Button size="sm" onClick={async () => setCopied(await writeClipboardText(text))}>
        <Copy aria-hidden="true" />
        {label}
      </Button>
      {names && <small className="seq82-muted">{names.join(', ')}</small>}
      {isCopied !== null && (
        <>
          <span role="status">{t(isCopied ? 'mig86.copied' : 'mig86.copy_manual')}</span>
          <textarea
            className="text-input"
            rows={2}
            readOnly
            aria-label={label}
            value={text}
            onFocus={({ target }) => target.select()}
          />
        </>
      )}
    </div>
  );
}

import { Check, Copy } from 'lucide-react';
import { writeClipboardText } from '../../../content/clipboard';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { useTransientValue } from '../../../shell/kit/useTransientValue';

const SHOWN_FOR = 1800;

interface CopyCommandProps {
  command: string;
  label: string;
  onError: (text: string) => void;
  /** Data attributes of the command and of the button. */
  marks?: object;
  buttonMarks?: object;
}

/** A command that the user runs in a terminal, with the button that copies it. */
export function CopyCommand({ command, label, onError, marks, buttonMarks }: CopyCommandProps) {
  const { t } = useI18n();
  const [isCopied, showCopied] = useTransientValue<true>(SHOWN_FOR);

  const copy = async () => {
    if (await writeClipboardText(command)) showCopied(true);
    else onError(t('Не удалось скопировать команду. Выделите и скопируйте её вручную.'));
  };
  return (
    <div className="provider-command">
      <code {...marks}>{command}</code>
      <IconButton label={label} onClick={copy} {...buttonMarks}>
        {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
      </IconButton>
    </div>
  );
}

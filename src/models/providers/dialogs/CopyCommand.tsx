import { Check, Copy } from 'lucide-react';
import { useCopy } from '../../../content/useCopy';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';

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
  const { isCopied, copy } = useCopy(SHOWN_FOR);
  const copyCommand = async () => {
    if (await copy(command)) return;
    onError(t('Не удалось скопировать команду. Выделите и скопируйте её вручную.'));
  };
  return (
    <div className="provider-command">
      <code {...marks}>{command}</code>
      <IconButton label={label} onClick={copyCommand} {...buttonMarks}>
        {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
      </IconButton>
    </div>
  );
}

/*
 * Shows a command as code next to an icon button that copies it. While isCopied is set, a check
 * mark replaces the copy icon. If copying fails, the caller gets a translated text through onError
 * and decides where to show it.
 */
import { Check, Copy } from 'lucide-react';
import { useCopy } from '../../../content/useCopy';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';

const COPIED_MS = 1800;

interface CopyCommandProps {
  command: string;
  label: string;
  onError: (text: string) => void;
  /** The data attributes of the command and of the button. */
  commandAttributes?: object;
  /**
   * Spread after the label and the click handler, so an attribute with the same name would replace
   * them.
   */
  buttonAttributes?: object;
}

/** A terminal command with a button that copies it. */
export function CopyCommand({
  command,
  label,
  onError,
  commandAttributes,
  buttonAttributes,
}: CopyCommandProps) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy(COPIED_MS);
  const copyCommand = async () => {
    if (await copy(command)) return;
    onError(t('Не удалось скопировать команду. Выделите и скопируйте её вручную.'));
  };
  return (
    <div className="provider-command">
      <code {...commandAttributes}>{command}</code>
      <IconButton label={label} onClick={copyCommand} {...buttonAttributes}>
        {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
      </IconButton>
    </div>
  );
}

import { Check, Copy } from 'lucide-react';
import { writeClipboardText } from '../../content/clipboard';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useTransientValue } from '../../shell/kit/useTransientValue';
import type { MigrationPlatform } from './platforms';

const SHOWN_MS = 2000;

/** What the user asks the other assistant, ready to be pasted there. */
export function PromptToCopy({ copy, hint, note }: NonNullable<MigrationPlatform['prompt']>) {
  const { t } = useI18n();
  const [isCopied, showCopied] = useTransientValue<boolean>(SHOWN_MS);
  const copyPrompt = async () => {
    if (await writeClipboardText(t('mig.prompt_text'))) showCopied(true);
  };
  return (
    <div className="seq82-prompt">
      <p>{t(hint)}</p>
      <Button data-r20a-autofocus="" onClick={copyPrompt}>
        {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
        {t(isCopied ? 'mig.copied' : copy)}
      </Button>
      {note && <small>{t(note)}</small>}
    </div>
  );
}

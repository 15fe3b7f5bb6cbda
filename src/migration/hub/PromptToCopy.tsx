import { Check, Copy } from 'lucide-react';
import { useCopy } from '../../content/useCopy';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { MigrationPlatform } from './platforms';

/**
 * A prompt for the user to copy. The other assistant answers it with a description of its agent,
 * which can then be imported.
 */
export function PromptToCopy({
  copy: label,
  hint,
  note,
}: NonNullable<MigrationPlatform['prompt']>) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy();
  return (
    <div className="seq82-prompt">
      <p>{t(hint)}</p>
      <Button data-r20a-autofocus="" onClick={() => copy(t('mig.prompt_text'))}>
        {isCopied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
        {t(isCopied ? 'mig.copied' : label)}
      </Button>
      {note && <small>{t(note)}</small>}
    </div>
  );
}

/*
 * Renders one sign-in code as a card with the email it belongs to, a copy button and a button that
 * hides it. The parent owns the list of codes: the card only calls onClose and keeps no record of
 * being hidden.
 */
import { KeyRound, X } from 'lucide-react';
import { useCopy } from '../../content/useCopy';
import type { CodeToPassOn } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { useWorkspace } from '../../shell/screens/useWorkspace';

interface CodeCardProps extends CodeToPassOn {
  onClose: () => void;
}

export function CodeCard({ email, code, onClose }: CodeCardProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { isCopied, copy } = useCopy();
  const isNew = useJustChanged(true, false);
  // Copies the code as it came, without the space that the card shows after the third character,
  // so 123456 is displayed as 123 456 but copied whole. A falsy result from copy leads to the
  // notice about selecting the text by hand.
  const copyCode = async () => {
    if (await copy(code)) return;
    engine.setNotice(
      t('Не удалось скопировать автоматически. Текст можно выделить и скопировать вручную.'),
    );
  };
  return (
    <section className="code-card" role="status" data-new={isNew}>
      <KeyRound aria-hidden="true" />
      <div>
        <strong>{t('{value0} входит в Tolva', { value0: email })}</strong>
        <p>{t('Код для этого человека:')}</p>
        <span className="code-card__code">{`${code.slice(0, 3)} ${code.slice(3)}`}</span>
        <p>{t('Больше никому его не сообщайте. Код действует десять минут.')}</p>
        <Button size="sm" onClick={copyCode}>
          {isCopied ? t('Скопировано') : t('Скопировать код')}
        </Button>
      </div>
      <IconButton label={t('Скрыть')} onClick={onClose}>
        <X />
      </IconButton>
    </section>
  );
}

import { Copy } from 'lucide-react';
import { useCopy } from '../content/useCopy';
import { useI18n } from '../i18n/I18nProvider';
import { Button } from '../shell/kit/Button';
import { CopyLabel } from '../shell/kit/CopyLabel';
import './UnsentDraft.css';

/**
 * Shows a draft that can no longer be sent because the user has lost access, with a button to
 * copy it.
 */
export function UnsentDraft({ children }: { children: string }) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy();
  if (!children.trim()) return null;
  return (
    <div className="unsent-text">
      <p>{t('Вы не успели это отправить. Текст остаётся здесь, его можно скопировать:')}</p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling text must be reachable by keyboard */}
      <blockquote tabIndex={0}>{children}</blockquote>
      <Button size="sm" onClick={() => copy(children)}>
        <Copy aria-hidden="true" />
        <CopyLabel isCopied={isCopied}>{t('Копировать')}</CopyLabel>
      </Button>
    </div>
  );
}

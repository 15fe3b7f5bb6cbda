import { useEffect } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button, type ButtonProps } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import type { ShareSession } from './shareSession';

interface CopyButtonProps extends ButtonProps {
  session: ShareSession;
  id: string;
}

export function CopyButton({ session, id, ...rest }: CopyButtonProps) {
  const { t } = useI18n();
  const { view } = session;
  const isCopied = useStore(view, (state) => state.copiedId === id);
  useEffect(() => {
    if (!isCopied) return;
    const timer = window.setTimeout(() => view.set({ copiedId: null }), 2000);
    return () => window.clearTimeout(timer);
  }, [isCopied, view]);
  return (
    <Button className="canvas-seq78__btn" onClick={() => void session.copy(id)} {...rest}>
      {isCopied ? t('Скопировано') : t('Скопировать')}
    </Button>
  );
}

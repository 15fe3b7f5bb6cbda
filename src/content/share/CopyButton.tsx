/*
 * Renders a button that copies a share link through the session and reads from the session's store
 * whether to show itself as copied.
 */
import { useEffect } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button, type ButtonProps } from '../../shell/kit/Button';
import { CopyLabel } from '../../shell/kit/CopyLabel';
import { useStore } from '../../shell/kit/useStore';
import type { CanvasShareStatus } from './shareRecords';
import type { ShareSession } from './shareSession';

interface CopyButtonProps extends ButtonProps {
  session: ShareSession;
  share: Pick<CanvasShareStatus, 'id' | 'url'>;
}

export function CopyButton({ session, share, ...rest }: CopyButtonProps) {
  const { t } = useI18n();
  const { view } = session;
  const isCopied = useStore(view, (state) => state.copiedId === share.id);
  useEffect(() => {
    // The cleanup matters when another link is copied within two seconds. If A is copied at 0 s
    // and B at 1.5 s, A's timer is cancelled and can't clear B's mark at 2 s.
    if (!isCopied) return;
    const timer = window.setTimeout(() => view.set({ copiedId: null }), 2000);
    return () => window.clearTimeout(timer);
  }, [isCopied, view]);
  return (
    <Button className="canvas-seq78__btn" onClick={() => void session.copy(share)} {...rest}>
      <CopyLabel isCopied={isCopied}>{t('Скопировать')}</CopyLabel>
    </Button>
  );
}

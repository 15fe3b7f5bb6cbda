import { Link } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { CanvasDialog } from '../library/CanvasDialog';
import { FreshLink } from './FreshLink';
import { SavePageFile } from './SavePageFile';
import { ShareForm } from './ShareForm';
import { ShareLists } from './ShareLists';
import { createShareSession } from './shareSession';
import './share.css';

export interface ShareLinkDialogProps {
  artifactId: string;
  /** Under which the links of the app are kept. */
  stateKey: string;
  title: string;
  version: number;
  /** The page to publish; null while its diagram is not drawn yet. */
  html: string | null;
  onClose: () => void;
  /** Saves the same page as a file. */
  onSaveFile: () => void;
  /** What the canvas below has to say meanwhile. */
  notice: string | null;
  accountId?: string | null;
}

/** Publishes an artifact under a link, and closes such pages again. */
export function ShareLinkDialog(props: ShareLinkDialogProps) {
  const { stateKey, accountId = null, onClose, onSaveFile, notice, ...page } = props;
  const { t } = useI18n();
  const session = useMemo(() => createShareSession(stateKey, accountId), [stateKey, accountId]);
  useEffect(() => session.open(), [session]);

  return (
    <CanvasDialog
      label={t('Поделиться')}
      mark="data-share"
      first="[data-share-ttl-seq78]:checked"
      onClose={onClose}
      head={
        <>
          <Link aria-hidden />
          <strong>{t('Поделиться')}</strong>
        </>
      }
    >
      <ShareForm session={session} page={{ ...page, stateKey }} />
      <FreshLink session={session} />
      <SavePageFile isReady={page.html !== null} onSave={onSaveFile} />
      {notice && <p className="canvas-seq78__hint">{notice}</p>}
      <ShareLists session={session} />
    </CanvasDialog>
  );
}

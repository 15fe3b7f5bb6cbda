import { Link } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { CanvasDialog } from '../library/CanvasDialog';
import { NewShareLink } from './NewShareLink';
import { SavePageFile } from './SavePageFile';
import { ShareForm } from './ShareForm';
import { ShareLists } from './ShareLists';
import { createShareSession } from './shareSession';
import './share.css';

export interface ShareLinkDialogProps {
  artifactId: string;
  /** The key under which the app's links are stored. */
  stateKey: string;
  title: string;
  version: number;
  /** The page to publish. Null while a diagram is still being rendered for it. */
  html: string | null;
  onClose: () => void;
  /** Saves the page as a file instead. */
  onSaveFile: () => void;
  /** The current notice of the canvas. The dialog shows it too, because it covers the canvas. */
  notice: string | null;
  accountId?: string | null;
}

/** Creates and revokes public links to an artifact. */
export function ShareLinkDialog(props: ShareLinkDialogProps) {
  const { stateKey, accountId = null, onClose, onSaveFile, notice, ...page } = props;
  const { t } = useI18n();
  const session = useMemo(() => createShareSession(stateKey, accountId), [stateKey, accountId]);
  useEffect(() => session.open(), [session]);

  return (
    <CanvasDialog
      label={t('Поделиться')}
      attributePrefix="data-share"
      initialFocus="[data-share-ttl-seq78]:checked"
      onClose={onClose}
      heading={
        <>
          <Link aria-hidden />
          <strong>{t('Поделиться')}</strong>
        </>
      }
    >
      <ShareForm session={session} page={{ ...page, stateKey }} />
      <NewShareLink session={session} />
      <SavePageFile isReady={page.html !== null} onSave={onSaveFile} />
      {notice && <p className="canvas-seq78__hint">{notice}</p>}
      <ShareLists session={session} />
    </CanvasDialog>
  );
}

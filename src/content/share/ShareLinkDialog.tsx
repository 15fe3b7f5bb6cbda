import { FileDown, Link } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { LinkField } from '../../shell/kit/LinkField';
import { reveal } from '../../shell/kit/reveal';
import { useStore } from '../../shell/kit/useStore';
import { autofillOffField } from '../forms/autofillFields';
import { CanvasDialog } from '../library/CanvasDialog';
import { CopyButton } from './CopyButton';
import { ShareForm } from './ShareForm';
import { ShareLists } from './ShareLists';
import { createShareSession, type ShareSession } from './shareSession';
import './ShareLinkDialog.css';

interface SavePageFileProps {
  isReady: boolean;
  onSave: () => void;
}

/** The button that saves the page as a file, as an alternative to a link. */
function SavePageFile({ isReady, onSave }: SavePageFileProps) {
  const { t } = useI18n();
  return (
    <div className="canvas-seq78__file">
      <Button disabled={!isReady} onClick={onSave}>
        <FileDown aria-hidden />
        {t('Сохранить файлом')}
      </Button>
      <p className="canvas-seq78__hint">
        {t('Файл можно отправить кому угодно: он откроется в браузере и без ссылки.')}
      </p>
    </div>
  );
}

/** Shows the link that was just created, with a copy button. */
function NewShareLink({ session }: { session: ShareSession }) {
  const share = useStore(session.view, ({ shares, newLinkId }) =>
    shares.find(({ id }) => id === newLinkId),
  );
  if (!share) return null;
  return (
    <div key={share.id} ref={reveal} className="canvas-seq78__fresh" data-share-fresh-seq78="">
      <LinkField
        {...autofillOffField('tolva-share-url')}
        className="canvas-seq78__input"
        url={share.url}
      />
      <CopyButton session={session} share={share} data-share-copy-seq78="" />
    </div>
  );
}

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

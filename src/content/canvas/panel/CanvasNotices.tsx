/*
 * Turns the flags in the session's view store and the current notice into messages above the
 * artifact. The pick bar, the share dialog and the sandbox note have separate conditions, so one
 * does not replace another. The dialog closes by clearing `isSharing` in the store, and saving a
 * file from it runs the same export as the HTML entry of the export menu.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { useStore } from '../../../shell/kit/useStore';
import { ShareLinkDialog } from '../../share/ShareLinkDialog';
import { hasLiveScript } from '../artifacts';
import { buildStaticPage } from '../exports/saveOffline';
import type { PanelProps } from './panelContext';

/** The notices between the header and the artifact, and the dialog for sharing. */
export function CanvasNotices({
  panelProps,
  notice,
}: {
  panelProps: PanelProps;
  notice: string | null;
}) {
  const { t } = useI18n();
  const { state, context, session, isDiffShown } = panelProps;
  const isPicking = useStore(session.view, (view) => view.isPicking);
  const isSharing = useStore(session.view, (view) => view.isSharing);
  // In `fallback` mode the static frame stands in for the running app.
  const isStatic = useStore(session.view, (view) => view.mode === 'fallback');
  const { artifact, title, appKey, accountId } = context;
  // The sandbox note is about the rendered page, so it is left out on the code tab and over the
  // diff.
  const isStaticPreview = isStatic && state.tab === 'preview' && !isDiffShown;
  // The `status` element stays mounted while it is empty, because screen readers announce reliably
  // only what changes inside an existing live region. For sharing, HTML is passed on as it is,
  // while other kinds are first built into a page.
  return (
    <>
      <div className="canvas-seq77__notices" role="status">
        {notice && (
          <p className="canvas-seq77__toast" data-canvas-toast-seq77="">
            {notice}
          </p>
        )}
      </div>
      {isPicking && (
        <div className="canvas-seq78__pickbar" data-canvas-pickbar-seq78="">
          <span>{t('Нажмите на элемент в превью — он уйдёт со следующим сообщением')}</span>
          <Button className="canvas-seq78__btn" size="sm" onClick={session.endPicking}>
            {t('Отмена')}
          </Button>
        </div>
      )}
      {isSharing && (
        <ShareLinkDialog
          artifactId={artifact.id}
          stateKey={appKey}
          accountId={accountId}
          title={title}
          version={artifact.version}
          html={artifact.kind === 'html' ? artifact.code : buildStaticPage(context)}
          onClose={() => session.view.set({ isSharing: false })}
          onSaveFile={() => void session.runCanvasExport('html')}
          notice={notice}
        />
      )}
      {isStaticPreview && artifact.kind === 'html' && hasLiveScript(artifact.code) && (
        <p className="canvas-seq70__note" role="note" data-canvas-note-seq70="">
          {t(
            'Песочница: скрипты этого блока на сайте не выполняются. Скачайте .html, чтобы открыть его целиком.',
          )}
        </p>
      )}
    </>
  );
}

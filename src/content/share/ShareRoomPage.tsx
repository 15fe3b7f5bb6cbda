/*
 * Turns a request for a room's page into an artifact and opens the share dialog for it, supplying
 * the HTML to publish and a way to save it as a file.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useTransientValue } from '../../shell/kit/useTransientValue';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import {
  artifactFileName,
  type CanvasOpenRequest,
  defaultArtifactTitle,
  resolveCanvasOpen,
} from '../canvas/artifacts';
import { exportFileName } from '../canvas/exports/downloadDataUrl';
import { saveOffline, stillPage } from '../canvas/exports/saveOffline';
import { canvasStateKey } from '../sandbox/stateStore';
import { ShareLinkDialog } from './ShareLinkDialog';

interface ShareRoomPageProps {
  roomId: string;
  page: CanvasOpenRequest;
  onClose: () => void;
}

/** Puts a page of a room behind a link, or into a file. */
export function ShareRoomPage({ roomId, page, onClose }: ShareRoomPageProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const accountId = useStore(engine, ({ cloudSession }) => cloudSession?.accountId);
  const [notice, notify] = useTransientValue<string>(4500);
  const [artifact] = resolveCanvasOpen([], page).list;
  // The request is resolved against an empty list and only the first result counts; without one
  // there is nothing to share.
  if (!artifact) return null;
  const { id, kind, code, version } = artifact;
  const title = artifact.title || defaultArtifactTitle(artifact);
  const facts = { artifact, drawing: null, notify };
  // The failure is caught here because the dialog's callback discards the promise. The user sees
  // it as a notice inside the dialog.
  const save = () =>
    saveOffline(facts, exportFileName(artifactFileName(artifact), 'html'), title).catch(() =>
      notify(t('Экспорт не удался — попробуйте ещё раз')),
    );
  // An HTML artifact is published as its own code, while other kinds go through `stillPage` first.
  // The storage key includes the room, so links are kept per room.
  return (
    <ShareLinkDialog
      roomId={roomId}
      artifactId={id}
      stateKey={canvasStateKey(roomId, kind, id)}
      accountId={accountId ?? null}
      title={title}
      version={version}
      html={kind === 'html' ? code : stillPage(facts)}
      onClose={onClose}
      onSaveFile={() => void save()}
      notice={notice}
    />
  );
}

/*
 * Renders the draft files of one room from the shared `roomFiles` store, which the composer reads
 * too when it decides whether a message can be sent. An unfinished upload shows a spinner instead
 * of the file icon. Removal goes through the store by upload id, so files with equal names stay
 * distinct.
 */
import { File, X } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Spinner } from '../../../shell/kit/Spinner';
import { useDraft } from '../../../shell/kit/useDraft';
import { removeRoomDraftFiles, roomFiles } from './roomDraftFiles';
import './DraftFileList.css';

/** The files that will be sent with the next message. */
export function DraftFileList({ roomId }: { roomId: string }) {
  const { t } = useI18n();
  const files = useDraft(roomFiles, roomId);
  if (files.length === 0) return null;
  return (
    <ul className="r20a-chosen">
      {files.map(({ uploadId, name, uploaded }) => (
        <li key={uploadId}>
          {uploaded ? <File aria-hidden="true" /> : <Spinner />}
          <span>{name}</span>
          <button
            type="button"
            aria-label={t('Убрать вложение {value0} из сообщения', { value0: name })}
            onClick={() => removeRoomDraftFiles(roomId, [uploadId])}
          >
            <X aria-hidden="true" />
          </button>
        </li>
      ))}
    </ul>
  );
}

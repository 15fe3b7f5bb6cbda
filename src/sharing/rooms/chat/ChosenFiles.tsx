/*
 * Lists the files chosen for a room, each with a spinner until its upload is done and a button
 * that drops it. The files come from a store keyed by room, so the component holds no state, and
 * dropping passes the upload id because two files can share a name.
 */
import { File, X } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Spinner } from '../../../shell/kit/Spinner';
import { dropFiles, useFiles } from './roomFiles';
import './ChosenFiles.css';

/** The files of the next message. */
export function ChosenFiles({ roomId }: { roomId: string }) {
  const { t } = useI18n();
  const files = useFiles(roomId);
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
            onClick={() => dropFiles(roomId, [uploadId])}
          >
            <X aria-hidden="true" />
          </button>
        </li>
      ))}
    </ul>
  );
}

/*
 * Reads the open requests from the stream's state and renders a panel for each kind that is
 * present. The panels send their answers through the shared `driver`, then call `onAnswer`. Select
 * lists and file choosers appear only while this window has control, whereas a dialog is also
 * shown to a user who can only watch.
 */
import { Download } from 'lucide-react';
import type { RefObject } from 'react';
import { useStore } from '../../../shell/kit/useStore';
import type { BrowserDriver } from '../browserDriver';
import type { BrowserDownload } from '../browserState';
import type { BrowserStream } from '../useBrowserStream';
import { FileRequest } from './FileRequest';
import { PageDialog } from './PageDialog';
import { SelectList } from './SelectList';
import './PageRequests.css';

interface DownloadsProps {
  downloads: BrowserDownload[];
  driver: BrowserDriver | null;
}

/** Files that the page has offered for download. */
function Downloads({ downloads, driver }: DownloadsProps) {
  return (
    <ul className="page-downloads">
      {downloads.map(({ id, fileName }) => (
        <li key={id}>
          <a href={driver?.downloadUrl(id) ?? undefined} download={fileName}>
            <Download aria-hidden="true" />
            <span>{fileName}</span>
          </a>
        </li>
      ))}
    </ul>
  );
}

interface PageRequestsProps {
  stream: BrowserStream;
  stage: RefObject<HTMLElement | null>;
}

/**
 * Shows what the page needs outside its picture: dialogs, select lists, file uploads and
 * downloads.
 */
export function PageRequests({ stream, stage }: PageRequestsProps) {
  const { driver, state } = stream;
  // Each selector takes just the part it needs, because the state also carries the frames, which
  // change many times a second.
  const { dialog, controlling } = useStore(state, ({ control }) => control);
  const list = useStore(state, (now) => now.selectPopup);
  const chooser = useStore(state, (now) => now.fileChooser);
  const downloads = useStore(state, (now) => now.downloads);
  // Returns the focus to the page after an answer.
  const onAnswer = () => stage.current?.focus({ preventScroll: true });
  // The keys tie local state to one request. When the dialog changes from "prompt Name? Ann" to
  // "prompt City? Oslo", `PageDialog` remounts and its field starts at "Oslo". A new `chooser.id`
  // likewise drops the error of the previous upload.
  return (
    <>
      {dialog && (
        <PageDialog
          key={`${dialog.type} ${dialog.message} ${dialog.defaultValue}`}
          {...{ dialog, driver, onAnswer }}
          canAnswer={controlling}
        />
      )}
      {controlling && list && <SelectList {...{ list, driver, onAnswer }} />}
      {controlling && chooser && (
        <FileRequest key={chooser.id} {...{ chooser, driver, onAnswer }} />
      )}
      {downloads.length > 0 && <Downloads {...{ downloads, driver }} />}
    </>
  );
}

import type { RefObject } from 'react';
import { useStore } from '../../../shell/kit/useStore';
import type { BrowserStream } from '../useBrowserStream';
import { Downloads } from './Downloads';
import { FileRequest } from './FileRequest';
import { PageDialog } from './PageDialog';
import { SelectList } from './SelectList';
import './PageRequests.css';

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
  const { dialog, controlling } = useStore(state, ({ control }) => control);
  const list = useStore(state, (now) => now.selectPopup);
  const chooser = useStore(state, (now) => now.fileChooser);
  const downloads = useStore(state, (now) => now.downloads);
  // Returns the focus to the page after an answer.
  const onAnswer = () => stage.current?.focus({ preventScroll: true });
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

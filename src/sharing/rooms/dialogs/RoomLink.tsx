import type { ClipboardEvent } from 'react';
import { selectText } from '../../../shell/kit/selectText';
import './dialogs.css';

export const withoutProtocol = (url: string): string => url.replace(/^https?:\/\//i, '');

/** A link that was just made. It is short to read, and whole when it is copied by hand. */
export function RoomLink({ url }: { url: string }) {
  const copyWhole = (event: ClipboardEvent) => {
    event.clipboardData.setData('text/plain', url);
    event.preventDefault();
  };
  return (
    <p key={url} ref={selectText} className="r20a-link" onCopy={copyWhole}>
      {withoutProtocol(url)}
    </p>
  );
}

import type { ClipboardEvent } from 'react';
import { selectText } from '../../../shell/kit/selectText';
import './dialogs.css';

export const removeProtocol = (url: string): string => url.replace(/^https?:\/\//i, '');

/** Shows a new link without "https://". Copying the text by hand still copies the full URL. */
export function RoomLink({ url }: { url: string }) {
  const copyFullUrl = (event: ClipboardEvent) => {
    event.clipboardData.setData('text/plain', url);
    event.preventDefault();
  };
  return (
    <p key={url} ref={selectText} className="r20a-link" onCopy={copyFullUrl}>
      {removeProtocol(url)}
    </p>
  );
}

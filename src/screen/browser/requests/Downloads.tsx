import { Download } from 'lucide-react';
import type { BrowserDriver } from '../driver';
import type { BrowserDownload } from '../types';

interface DownloadsProps {
  downloads: BrowserDownload[];
  driver: BrowserDriver | null;
}

/** Files that the page has handed over, to be kept on this device. */
export function Downloads({ downloads, driver }: DownloadsProps) {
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

/*
 * Renders each download as a link that saves under its `fileName`. While `driver` is null the link
 * has no `href`, so the file stays listed but there is nothing to follow.
 */
import { Download } from 'lucide-react';
import type { BrowserDriver } from '../browserDriver';
import type { BrowserDownload } from '../browserState';

interface DownloadsProps {
  downloads: BrowserDownload[];
  driver: BrowserDriver | null;
}

/** Files that the page has offered for download. */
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

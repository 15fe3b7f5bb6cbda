import { saveBlob } from '../../saveFile';

/** Derives the name of an exported file from the name of the artifact's own file. */
export const exportFileName = (fileName: string, extension: 'png' | 'html'): string =>
  `${fileName.replace(/\.(html|svg|mmd)$/i, '')}${extension === 'html' ? '-offline' : ''}.${extension}`;

/** Saves the content of a base64 data URL as a file. */
export function downloadDataUrl(fileName: string, dataUrl: string): void {
  const comma = dataUrl.indexOf(',');
  const type = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'application/octet-stream';
  const bytes = Uint8Array.from(atob(dataUrl.slice(comma + 1)), (one) => one.charCodeAt(0));
  saveBlob(new Blob([bytes], { type }), fileName);
}

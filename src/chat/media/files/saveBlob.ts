import type { BlobDownload } from '../../../engine/client/core';

export function pressLink(address: string, name: string, target = ''): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.target = target;
  link.rel = 'noopener noreferrer';
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
}

export function saveBlob(blob: Blob, name: string): void {
  const address = URL.createObjectURL(blob);
  pressLink(address, name);
  // Some browsers begin to read the file only after the click has been handled.
  setTimeout(() => URL.revokeObjectURL(address), 4000);
}

const nameless = 'tolva-file';

/** Saves what the engine sent under its name, or under the one that the message gives it. */
export function saveBlobDownload({ blob, filename }: BlobDownload, fallbackName = ''): void {
  saveBlob(blob, (filename !== nameless && filename) || fallbackName || nameless);
}

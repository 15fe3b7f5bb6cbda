import { saveBlob } from '../../../content/saveFile';
import type { BlobDownload } from '../../../engine/client/requestCore';

const nameless = 'tolva-file';

/** Saves what the engine sent under its name, or under the one that the message gives it. */
export function saveBlobDownload({ blob, filename }: BlobDownload, fallbackName = ''): void {
  saveBlob(blob, (filename !== nameless && filename) || fallbackName || nameless);
}

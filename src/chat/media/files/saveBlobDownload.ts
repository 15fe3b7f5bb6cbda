import { saveBlob } from '../../../content/saveFile';
import type { BlobDownload } from '../../../engine/client/requestCore';

const DEFAULT_NAME = 'tolva-file';

/**
 * Saves a download under the engine's file name. Uses `fallbackName` if the engine has sent only
 * its default name.
 */
export function saveBlobDownload({ blob, filename }: BlobDownload, fallbackName = ''): void {
  saveBlob(blob, (filename !== DEFAULT_NAME && filename) || fallbackName || DEFAULT_NAME);
}

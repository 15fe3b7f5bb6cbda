/*
 * Turns a downloaded blob into an image, text or plain file preview, each with a function that
 * saves the same download. The image check comes first, so it wins if both flags are set.
 */
import type { BlobDownload } from '../../../engine/client/requestCore';
import type { SidePanelPreview } from '../../../shell/stores/sidePanel';
import { saveBlobDownload } from './saveBlobDownload';

/**
 * Counts bytes, not characters, and is inclusive. The size is compared before the blob is decoded.
 */
const maxTextBytes = 200_000;

export type FilePreview = Extract<SidePanelPreview, { kind: 'image' | 'text' | 'file' }> & {
  download: () => void;
};

interface PreviewOptions {
  name: string;
  isImage: boolean;
  isText: boolean;
}

/** Creates the side panel preview of a file. Large and unknown files get only a download button. */
export async function createFilePreview(
  file: BlobDownload,
  { name, isImage, isText }: PreviewOptions,
): Promise<FilePreview> {
  const { blob } = file;
  const download = () => saveBlobDownload(file, name);
  if (isImage || blob.type.startsWith('image/')) {
    return { kind: 'image', src: URL.createObjectURL(blob), name, download };
  }
  // The flag admits text files that arrive with a generic content type.
  if ((isText || blob.type.startsWith('text/')) && blob.size <= maxTextBytes) {
    return { kind: 'text', text: await blob.text(), name, download };
  }
  return { kind: 'file', name, mime: blob.type, download };
}

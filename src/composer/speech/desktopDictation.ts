import { findDesktopBridge } from '../../engine/desktopBridge';
import { asRecord, isNonBlankText } from '../../engine/records/coerce';
import { blobToBase64 } from './audioFile';

export const hasDesktopDictation = (): boolean =>
  Boolean(findDesktopBridge('tolvaDesktop')?.dictation?.transcribe);

/**
 * Transcribes a recording with the desktop app, which needs no speech service. Returns null if
 * that fails for any reason.
 */
export async function transcribeInDesktopApp(
  recording: Blob,
  language: string,
): Promise<string | null> {
  try {
    const audioBase64 = await blobToBase64(recording);
    const response = await findDesktopBridge('tolvaDesktop')?.dictation?.transcribe?.({
      audioBase64,
      mimeType: recording.type,
      language,
    });
    const { text } = asRecord(response);
    return isNonBlankText(text) ? text.trim() : null;
  } catch {
    return null;
  }
}

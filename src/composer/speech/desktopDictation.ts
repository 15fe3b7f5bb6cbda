import { findDesktopBridge } from '../../engine/desktopBridge';
import { asRecord, isNonBlankText } from '../../engine/records/coerce';
import { blobToBase64 } from './audioFile';

export const hasDesktopDictation = (): boolean =>
  Boolean(findDesktopBridge('tolvaDesktop')?.dictation?.transcribe);

/** The desktop app may hear without any service; whatever keeps it from that is passed over. */
export async function askDesktopApp(recording: Blob, language: string): Promise<string | null> {
  try {
    const audioBase64 = await blobToBase64(recording);
    const answer = await findDesktopBridge('tolvaDesktop')?.dictation?.transcribe?.({
      audioBase64,
      mimeType: recording.type,
      language,
    });
    const { text } = asRecord(answer);
    return isNonBlankText(text) ? text.trim() : null;
  } catch {
    return null;
  }
}

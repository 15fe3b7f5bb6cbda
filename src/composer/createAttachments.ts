/*
 * Puts picked, dropped or pasted files into a thread's composer state and uploads them in the
 * background. `attach` checks size and number, lists the accepted files at once and resolves
 * without waiting for the uploads. Pasting from the clipboard ends in `attach` for images and in
 * the draft for text. Problems from any of these steps collect in the single `attachmentError` of
 * the composer, which each new action clears first.
 */
import { EngineError } from '../engine/errors';
import { engineErrorText } from '../engine/errorTexts';
import { isPicture, MAX_FILE_BYTES, MAX_PICTURE_BYTES } from '../engine/fileLimits';
import { newUuid } from '../engine/newUuid';
import { translate } from '../i18n/translate';
import { openWritableThread } from '../shell/engineState/threads/openWritableThread';
import {
  focusComposer,
  focusComposerOnDesktop,
  removeFile,
  setDraft,
  updateFiles,
} from './composerState';
import { isUnreachable } from './createDelivery';
import type { ComposerParts, PendingAttachment } from './types';
import { UnreadableFileError, unreadableFileText } from './uploadFile';
import { uploadPendingAttachment } from './uploadPendingAttachment';

const maxFilesPerPick = 10;
const maxFilesPerMessage = 20;

const isTooLarge = ({ size, type }: File) =>
  size > (isPicture(type) ? MAX_PICTURE_BYTES : MAX_FILE_BYTES);

/**
 * Returns the files of one pick, drop or paste that may be attached, and the names of files that
 * are too large.
 */
export function validateFiles(files: File[]): { accepted: File[]; tooLarge: string[] } {
  // The cut comes before the size check, so files that are too large use up places. Of twelve
  // files, the last two are ignored even if two of the first ten are rejected.
  const limited = files.slice(0, maxFilesPerPick);
  return {
    accepted: limited.filter((file) => !isTooLarge(file)),
    tooLarge: limited.filter(isTooLarge).map((file) => file.name),
  };
}

/**
 * The limits are written out in this text, while the check uses the constants from `fileLimits`,
 * so both must change together.
 */
const tooLargeKey = 'Файл слишком большой: {value0}. Изображения — до 10 МиБ, файлы — до 100 МиБ.';
const tooManyKey =
  'Добавлены не все файлы: за один раз — до {value0}, в одном сообщении — до {value1}.';
const notUploadedKey = 'Не удалось загрузить: {value0}. Успешно загруженные файлы сохранены.';

/** The user can solve these errors, so the exact reason is displayed. */
const isStorageLimit = (error: unknown) =>
  error instanceof EngineError && /^(storage_full|file_too_large)$/.test(error.code ?? '');

export function createAttachments(parts: ComposerParts) {
  const { engine, outbox, composer } = parts;

  /** Appends to the last error, because one pick can fail in several ways. */
  const addError = (threadId: string, text: string) =>
    composer.set(({ attachmentError: last }) => ({
      attachmentError: {
        threadId,
        text: last?.threadId === threadId ? `${last.text} ${text}` : text,
      },
    }));

  // An unreadable file is rejected whatever the state of the connection. Other errors reject a
  // file only if the engine could be reached; otherwise the file is kept for later.
  const isRejected = (error: unknown) =>
    error instanceof UnreadableFileError || !isUnreachable(parts, error);

  async function upload(threadId: string, chosen: PendingAttachment[]): Promise<void> {
    const unreadable: string[] = [];
    const rejected: string[] = [];
    // A set, so that several files failing for the same reason report it once.
    const reasons = new Set<string>();
    for (const one of chosen) {
      // Uploads run one after another. The `catch` sits on the single upload, so a failed file
      // doesn't stop those after it.
      await uploadPendingAttachment(parts, threadId, one, isRejected).catch((error) => {
        if (!isRejected(error)) return;
        (error instanceof UnreadableFileError ? unreadable : rejected).push(one.file.name);
        if (isStorageLimit(error)) reasons.add(engineErrorText(error));
      });
    }
    if (unreadable.length > 0) addError(threadId, unreadableFileText(unreadable.join(', ')));
    if (rejected.length > 0)
      addError(threadId, translate(notUploadedKey, { value0: rejected.join(', ') }));
    for (const reason of reasons) addError(threadId, reason);
  }

  /**
   * Adds files to a thread, by default the current one, and uploads them. Resolves to true if at
   * least one file was accepted.
   */
  async function attach(picked: Iterable<File>, threadId = openWritableThread(engine)) {
    // An iterable has no length and may be readable only once, so it is copied first.
    const files = [...picked];
    if (files.length === 0 || !threadId) return false;
    composer.set({ attachmentError: null });
    const { accepted, tooLarge } = validateFiles(files);
    if (tooLarge.length > 0)
      addError(threadId, translate(tooLargeKey, { value0: tooLarge.join(', ') }));

    // Read once, so that the status given to the files agrees with the decision below to upload
    // them.
    const isOffline = outbox.get().offline;
    const freeSlots = maxFilesPerMessage - (composer.get().files[threadId]?.length ?? 0);
    // With 15 files in the thread, 5 more fit. `Math.max` matters because a restored message can
    // push a thread over the limit, and `slice` would count a negative end from the back and let
    // files through.
    const chosen = accepted.slice(0, Math.max(0, freeSlots)).map(
      (file): PendingAttachment => ({
        uploadId: newUuid(),
        file,
        status: isOffline ? 'local' : 'uploading',
      }),
    );
    // Files that are too large have been reported already, so they count as handled. With twelve
    // picked, two too large and eight chosen, 10 is less than 12 and the message appears.
    if (chosen.length + tooLarge.length < files.length) {
      addError(
        threadId,
        translate(tooManyKey, { value0: maxFilesPerPick, value1: maxFilesPerMessage }),
      );
    }
    if (chosen.length === 0) return false;
    updateFiles(composer, threadId, (all) => [...all, ...chosen]);
    // Not awaited, so the caller gets its answer as soon as the files are listed.
    if (!isOffline) void upload(threadId, chosen);
    // Keeps the cursor position if the user is typing.
    if (document.activeElement?.id !== 'tolva-composer') focusComposerOnDesktop();
    return true;
  }

  return {
    attach,
    remove: (threadId: string, uploadId: string) => removeFile(composer, threadId, uploadId),
    async pasteFromClipboard() {
      // The thread is fixed before the clipboard is read, so a switch during the wait doesn't
      // redirect the content.
      const threadId = engine.get().selection?.threadId;
      if (!threadId) return;
      composer.set({ attachmentError: null });
      try {
        const { images, text } = await readClipboard();
        if (images.length > 0) {
          await attach(images, threadId);
        } else if (text) {
          // Read after the wait, so text typed in the meantime is kept.
          const draft = composer.get().drafts[threadId] ?? '';
          setDraft(composer, threadId, draft ? `${draft}\n${text}` : text);
          focusComposer();
        } else {
          addError(threadId, translate('В буфере обмена нет текста или изображения.'));
        }
      } catch {
        // Reading fails only after the text-only attempt in `readClipboard` has failed too.
        addError(
          threadId,
          translate(
            'Не удалось прочитать буфер обмена. Разрешите доступ или вставьте в поле сообщения.',
          ),
        );
      }
    },
  };
}

interface ClipboardContent {
  images: File[];
  text: string;
}

async function readImagesAndText(): Promise<ClipboardContent> {
  const images: File[] = [];
  const texts: string[] = [];
  for (const item of await navigator.clipboard.read()) {
    const imageType = item.types.find((type) => type.startsWith('image/'));
    if (imageType) {
      // Clipboard images come without a file name. `slice(6)` cuts off "image/", so "image/png"
      // gives the extension "png".
      const name = `clipboard-${Date.now()}.${imageType.slice(6) || 'png'}`;
      images.push(new File([await item.getType(imageType)], name, { type: imageType }));
    }
    if (item.types.includes('text/plain')) {
      texts.push(await (await item.getType('text/plain')).text());
    }
  }
  return { images, text: texts.join('\n') };
}

/** Reads the clipboard. Some browsers provide only its text. */
async function readClipboard(): Promise<ClipboardContent> {
  try {
    // The `await` is needed here: without it, a rejection would bypass this `catch` and the text
    // would not be tried.
    return await readImagesAndText();
  } catch {
    return { images: [], text: await navigator.clipboard.readText() };
  }
}

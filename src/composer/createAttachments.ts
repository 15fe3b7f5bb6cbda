import { newId } from '../engine/client/headers';
import { EngineError } from '../engine/errors';
import { engineErrorText } from '../engine/errorTexts';
import { translate } from '../i18n/translate';
import { openWritableThread } from '../shell/engineState/threads/openWritableThread';
import { filesPerPick, filesPerThread, sortPickedFiles } from './attachmentRules';
import { changeFiles, focusComposer, inviteToWrite, setDraft } from './composerState';
import { isUnreachable } from './createDelivery';
import { readClipboard } from './readClipboard';
import type { Attachments, ComposerParts, PendingAttachment } from './types';
import { uploadChosen } from './uploadChosen';
import { LostFileError, lostFileText } from './uploadFile';

const tooLargeKey = 'Файл слишком большой: {value0}. Изображения — до 10 МиБ, файлы — до 100 МиБ.';
const tooManyKey =
  'Добавлены не все файлы: за один раз — до {value0}, в одном сообщении — до {value1}.';
const notUploadedKey = 'Не удалось загрузить: {value0}. Успешно загруженные файлы сохранены.';

/** The engine has no room for the file, which its user can change. */
const isOverLimit = (error: unknown) =>
  error instanceof EngineError && /^(storage_full|file_too_large)$/.test(error.code ?? '');

export function createAttachments(parts: ComposerParts): Attachments {
  const { engine, outbox, composer } = parts;
  let runningPicks = 0;

  /** Adds a sentence: one pick can go wrong in several ways. */
  const complain = (threadId: string, text: string) =>
    composer.set(({ attachmentError: last }) => ({
      attachmentError: {
        threadId,
        text: last?.threadId === threadId ? `${last.text} ${text}` : text,
      },
    }));

  const remove = (threadId: string, uploadId: string) =>
    changeFiles(composer, threadId, (files) => files.filter((file) => file.uploadId !== uploadId));

  async function upload(threadId: string, chosen: PendingAttachment[]): Promise<void> {
    const lost: string[] = [];
    const refused: string[] = [];
    const reasons = new Set<string>();
    runningPicks += 1;
    composer.set({ isUploading: true });
    for (const one of chosen) {
      await uploadChosen(parts, threadId, one).catch((error) => {
        const isLost = error instanceof LostFileError;
        if (!isLost && isUnreachable(parts, error)) return;
        remove(threadId, one.uploadId);
        (isLost ? lost : refused).push(one.file.name);
        if (isOverLimit(error)) reasons.add(engineErrorText(error));
      });
    }
    runningPicks -= 1;
    composer.set({ isUploading: runningPicks > 0 });
    if (lost.length > 0) complain(threadId, lostFileText(lost.join(', ')));
    if (refused.length > 0)
      complain(threadId, translate(notUploadedKey, { value0: refused.join(', ') }));
    for (const reason of reasons) complain(threadId, reason);
  }

  async function attach(picked: Iterable<File>, threadId = openWritableThread(engine)) {
    const files = [...picked];
    if (files.length === 0 || !threadId) return false;
    composer.set({ attachmentError: null });
    const { accepted, tooLarge } = sortPickedFiles(files);
    if (tooLarge.length > 0)
      complain(threadId, translate(tooLargeKey, { value0: tooLarge.join(', ') }));

    const isOffline = outbox.get().offline;
    const room = filesPerThread - (composer.get().files[threadId]?.length ?? 0);
    const chosen = accepted.slice(0, Math.max(0, room)).map(
      (file): PendingAttachment => ({
        uploadId: newId(),
        file,
        status: isOffline ? 'local' : 'uploading',
      }),
    );
    if (chosen.length + tooLarge.length < files.length) {
      complain(threadId, translate(tooManyKey, { value0: filesPerPick, value1: filesPerThread }));
    }
    if (chosen.length === 0) return false;
    changeFiles(composer, threadId, (all) => [...all, ...chosen]);
    if (!isOffline) void upload(threadId, chosen);
    // Whoever is writing keeps the place in the text.
    if (document.activeElement?.id !== 'tolva-composer') inviteToWrite();
    return true;
  }

  return {
    attach,
    remove,
    async pasteFromClipboard() {
      const threadId = engine.get().selection?.threadId;
      if (!threadId) return;
      composer.set({ attachmentError: null });
      try {
        const { images, text } = await readClipboard();
        if (images.length > 0) {
          await attach(images, threadId);
        } else if (text) {
          const draft = composer.get().drafts[threadId] ?? '';
          setDraft(composer, threadId, draft ? `${draft}\n${text}` : text);
          focusComposer();
        } else {
          complain(threadId, translate('В буфере обмена нет текста или изображения.'));
        }
      } catch {
        complain(
          threadId,
          translate(
            'Не удалось прочитать буфер обмена. Разрешите доступ или вставьте в поле сообщения.',
          ),
        );
      }
    },
  };
}

/*
 * Carries actions from the canvas over to the chat and the library. Text for the bot travels as a
 * page event to the composer and is not sent from here, and results are reported through `notify`.
 */
import { emitPageEvent } from '../../../engine/pageEvents';
import { currentLanguage, translate } from '../../../i18n/translate';
import { saveToLibrary, toolTitleFromHtml } from '../../library/saveToLibrary';
import { canvasEditPrompt } from '../artifacts';
import { COMPOSER_INSERT_EVENT } from '../openCanvas';
import { createRollbackNote } from '../versions/rollback';
import type { PanelContext } from './panelContext';

const insertIntoComposer = (text: string) => emitPageEvent(COMPOSER_INSERT_EVENT, { text });

/** Closes or shrinks the canvas if it covers the composer. */
export function revealComposer({ isSheet, dispatch }: PanelContext): void {
  // Passes `value: false` explicitly, so a panel that is not expanded is not toggled open.
  dispatch(isSheet ? { type: 'close' } : { type: 'expand', value: false });
}

export function editInChat(context: PanelContext): void {
  insertIntoComposer(canvasEditPrompt(context.artifact, currentLanguage()));
  revealComposer(context);
}

/** Inserts a message into the composer that asks the bot to continue from the shown version. */
export function requestRollback({ artifact, notify }: PanelContext): void {
  // The canvas is left as it is here, unlike in `editInChat`, and the notice tells the user where
  // the text went.
  insertIntoComposer(createRollbackNote(artifact, currentLanguage()));
  notify(
    translate('Откат к v{value0}: версия закреплена, текст для бота — в поле ввода', {
      value0: artifact.version,
    }),
  );
}

export function saveAsTool({ artifact, title, appKey, accountId, notify }: PanelContext): void {
  const { kind, code, version } = artifact;
  // The draft carries the plain `appKey`, and the account is passed separately to `saveToLibrary`.
  const draft = {
    title: kind === 'html' ? toolTitleFromHtml(code, title) : title,
    html: code,
    version,
    kind,
    stateKey: appKey,
    source: 'canvas' as const,
  };
  // A falsy result means that nothing was saved. Otherwise `created` tells a new entry from an
  // update of an existing one.
  const saved = saveToLibrary(draft, accountId);
  notify(
    !saved
      ? translate('Не удалось сохранить — библиотека заполнена или файл слишком большой')
      : saved.created
        ? translate('Сохранено в «Мои инструменты»')
        : translate('Обновлено в «Мои инструменты» до v{value0}', { value0: version }),
  );
}

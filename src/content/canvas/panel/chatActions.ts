import { emitPageEvent } from '../../../engine/pageEvents';
import { currentLanguage, translate } from '../../../i18n/translate';
import { saveToLibrary, toolTitleFromHtml } from '../../library/saveToLibrary';
import { canvasEditPrompt } from '../artifacts';
import { COMPOSER_INSERT_EVENT } from '../openCanvas';
import { rollbackNote } from '../versions/rollbackNote';
import type { PanelFacts } from './panelFacts';

const insertIntoComposer = (text: string) => emitPageEvent(COMPOSER_INSERT_EVENT, { text });

/** Makes room for the message field, which the canvas may cover. */
export function uncoverChat({ isSheet, dispatch }: PanelFacts): void {
  dispatch(isSheet ? { type: 'close' } : { type: 'expand', value: false });
}

export function editInChat(facts: PanelFacts): void {
  insertIntoComposer(canvasEditPrompt(facts.artifact, currentLanguage()));
  uncoverChat(facts);
}

/** Tells the bot from which version to go on. */
export function tellRollback({ artifact, notify }: PanelFacts): void {
  insertIntoComposer(rollbackNote(artifact, currentLanguage()));
  notify(
    translate('Откат к v{value0}: версия закреплена, текст для бота — в поле ввода', {
      value0: artifact.version,
    }),
  );
}

export function saveAsTool({ artifact, title, appKey, accountId, notify }: PanelFacts): void {
  const { kind, code, version } = artifact;
  const draft = {
    title: kind === 'html' ? toolTitleFromHtml(code, title) : title,
    html: code,
    version,
    kind,
    stateKey: appKey,
    source: 'canvas' as const,
  };
  const saved = saveToLibrary(draft, accountId);
  notify(
    !saved
      ? translate('Не удалось сохранить — библиотека заполнена или файл слишком большой')
      : saved.created
        ? translate('Сохранено в «Мои инструменты»')
        : translate('Обновлено в «Мои инструменты» до v{value0}', { value0: version }),
  );
}

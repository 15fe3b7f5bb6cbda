import { setCanDragFolders } from '../../engine/migration/openZip';
import { addCatalogueTexts } from '../../i18n/tables';
import { applyLanguage } from '../../i18n/translate';
import { ImportWork } from './ImportWork';
import { type FromWorker, failureText, type ToWorker } from './workMessages';

const say = (message: FromWorker) => postMessage(message);
const work = new ImportWork((read) => say({ read }));

addEventListener('message', async ({ data }: MessageEvent<ToWorker>) => {
  if ('texts' in data) {
    applyLanguage(data.language);
    addCatalogueTexts(data.language, data.texts);
    setCanDragFolders(data.canDrag);
    return;
  }
  const { id, call, values } = data;
  try {
    const method = work[call] as (...values: unknown[]) => unknown;
    say({ id, value: await method.apply(work, values) });
  } catch (error) {
    say({ id, failure: failureText(error) });
  }
});

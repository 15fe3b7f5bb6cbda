/*
 * Runs one processor off the page: a setup message brings language and texts, any other names a
 * method, whose result or failure returns under the same id.
 */
import { setCanDragFolders } from '../../engine/migration/openZip';
import { addCatalogueTexts } from '../../i18n/textTables';
import { applyLanguage } from '../../i18n/translate';
import { ImportProcessor } from './ImportProcessor';
import { getFailureText, type WorkerRequest, type WorkerResponse } from './workerMessages';

const send = (message: WorkerResponse) => postMessage(message);
/**
 * Shared by all calls, since later ones need what an earlier one has read.
 */
const processor = new ImportProcessor((read) => send({ read }));

addEventListener('message', async ({ data }: MessageEvent<WorkerRequest>) => {
  if ('texts' in data) {
    applyLanguage(data.language);
    addCatalogueTexts(data.language, data.texts);
    setCanDragFolders(data.canDrag);
    return;
  }
  const { id, call, values } = data;
  try {
    // Taken out by name, the method loses its object, so apply supplies it.
    const method = processor[call] as (...values: unknown[]) => unknown;
    send({ id, value: await method.apply(processor, values) });
  } catch (error) {
    send({ id, failure: getFailureText(error) });
  }
});

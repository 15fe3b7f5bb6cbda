import { canDragFolders, ImportError } from '../../engine/migration/openZip';
import { getTexts } from '../../i18n/textTables';
import { currentLanguage, translate } from '../../i18n/translate';
import type { ImportProcessor } from './ImportProcessor';
import {
  getFailureText,
  type ImportMethod,
  type WorkerRequest,
  type WorkerResponse,
} from './workerMessages';

type Answer<Call extends ImportMethod> = Promise<Awaited<ReturnType<ImportProcessor[Call]>>>;

export interface ImportWorker {
  call<Call extends ImportMethod>(
    call: Call,
    ...values: Parameters<ImportProcessor[Call]>
  ): Answer<Call>;
  /** Stops the worker and frees the export. */
  end(): void;
}

interface PendingCall {
  resolve: (value: never) => void;
  reject: (error: ImportError) => void;
}

/** Runs the import in the page itself if the browser has no workers. */
async function startInPage(onProgress: (messages: number) => void): Promise<ImportWorker> {
  const { ImportProcessor } = await import('./ImportProcessor');
  let processor: ImportProcessor | null = new ImportProcessor(onProgress);
  return {
    async call(call, ...values) {
      const method = processor?.[call] as ((...values: unknown[]) => never) | undefined;
      try {
        if (method) return await method.apply(processor, values);
      } catch (error) {
        throw new ImportError(getFailureText(error));
      }
      throw new ImportError(translate('mig.err_server'));
    },
    end() {
      processor = null;
    },
  };
}

export async function startImportWorker(
  onProgress: (messages: number) => void,
): Promise<ImportWorker> {
  if (typeof Worker === 'undefined') return startInPage(onProgress);
  const worker = new Worker(new URL('./import.worker.ts', import.meta.url), { type: 'module' });
  const pendingCalls = new Map<number, PendingCall>();
  let lastId = 0;
  let hasEnded = false;

  const end = () => {
    hasEnded = true;
    worker.terminate();
    for (const { reject } of pendingCalls.values())
      reject(new ImportError(translate('mig.err_server')));
    pendingCalls.clear();
  };
  worker.onerror = end;
  worker.onmessage = ({ data }: MessageEvent<WorkerResponse>) => {
    if ('read' in data) return onProgress(data.read);
    const pendingCall = pendingCalls.get(data.id);
    pendingCalls.delete(data.id);
    if ('failure' in data) pendingCall?.reject(new ImportError(data.failure));
    else pendingCall?.resolve(data.value as never);
  };
  const send = (message: WorkerRequest) => worker.postMessage(message);
  const language = currentLanguage();
  send({ language, texts: getTexts(language), canDrag: canDragFolders() });
  return {
    call(call, ...values) {
      if (hasEnded) return Promise.reject(new ImportError(translate('mig.err_server')));
      return new Promise((resolve, reject) => {
        lastId += 1;
        pendingCalls.set(lastId, { resolve, reject });
        send({ id: lastId, call, values });
      });
    },
    end,
  };
}

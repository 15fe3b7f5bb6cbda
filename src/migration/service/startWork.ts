import { canDragFolders, ImportError } from '../../engine/migration/openZip';
import { textsOf } from '../../i18n/tables';
import { currentLanguage, translate } from '../../i18n/translate';
import type { ImportWork } from './ImportWork';
import { type FromWorker, failureText, type ToWorker, type WorkCall } from './workMessages';

type Answer<Call extends WorkCall> = Promise<Awaited<ReturnType<ImportWork[Call]>>>;

export interface RunningWork {
  call<Call extends WorkCall>(call: Call, ...values: Parameters<ImportWork[Call]>): Answer<Call>;
  /** Lets go of everything that was read. */
  end(): void;
}

interface Asked {
  resolve: (value: never) => void;
  reject: (error: ImportError) => void;
}

/** The same work in the page itself, where the browser offers no workers. */
async function workInPage(tell: (messages: number) => void): Promise<RunningWork> {
  const { ImportWork } = await import('./ImportWork');
  let work: ImportWork | null = new ImportWork(tell);
  return {
    async call(call, ...values) {
      const method = work?.[call] as ((...values: unknown[]) => never) | undefined;
      try {
        if (method) return await method.apply(work, values);
      } catch (error) {
        throw new ImportError(failureText(error));
      }
      throw new ImportError(translate('mig.err_server'));
    },
    end() {
      work = null;
    },
  };
}

export async function startWork(tell: (messages: number) => void): Promise<RunningWork> {
  if (typeof Worker === 'undefined') return workInPage(tell);
  const worker = new Worker(new URL('./import.worker.ts', import.meta.url), { type: 'module' });
  const waiting = new Map<number, Asked>();
  let lastId = 0;
  let hasEnded = false;

  const end = () => {
    hasEnded = true;
    worker.terminate();
    for (const { reject } of waiting.values()) reject(new ImportError(translate('mig.err_server')));
    waiting.clear();
  };
  worker.onerror = end;
  worker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
    if ('read' in data) return tell(data.read);
    const asked = waiting.get(data.id);
    waiting.delete(data.id);
    if ('failure' in data) asked?.reject(new ImportError(data.failure));
    else asked?.resolve(data.value as never);
  };
  const send = (message: ToWorker) => worker.postMessage(message);
  const language = currentLanguage();
  send({ language, texts: textsOf(language), canDrag: canDragFolders() });
  return {
    call(call, ...values) {
      if (hasEnded) return Promise.reject(new ImportError(translate('mig.err_server')));
      return new Promise((resolve, reject) => {
        lastId += 1;
        waiting.set(lastId, { resolve, reject });
        send({ id: lastId, call, values });
      });
    },
    end,
  };
}

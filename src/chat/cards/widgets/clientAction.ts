import { emitPageEvent } from '../../../engine/pageEvents';
import { asRecord } from '../../../engine/records/coerce';
import type { WidgetNode } from '../../../engine/records/types';
import type { EngineState } from '../../../shell/engineState/types';
import { widgetObjectProp } from './widgetProps';

const isWebUrl = (url: unknown): url is string =>
  typeof url === 'string' && /^https?:\/\//i.test(url);

/**
 * Runs the action of a widget in the browser, for example opening a link. Returns false if the
 * engine has to run the action.
 */
export function runClientAction(
  node: WidgetNode,
  engine: Pick<EngineState, 'selectThread'>,
): boolean {
  const { type, payload } = widgetObjectProp(node, 'onClickAction');
  const { url, botId, threadId } = asRecord(payload);
  switch (type) {
    case 'open_url':
      if (isWebUrl(url)) window.open(url, '_blank', 'noopener,noreferrer');
      return true;
    case 'open_phone_pairing':
      emitPageEvent('tolva:open-phone-pairing');
      return true;
    case 'open_thread':
      if (typeof botId === 'string' && typeof threadId === 'string') {
        engine.selectThread(botId, threadId);
      }
      return true;
    default:
      return false;
  }
}

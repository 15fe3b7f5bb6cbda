import { emitPageEvent } from '../../engine/pageEvents';
import { openCanvas } from '../canvas/openCanvas';
import { setHydrateHandoff } from '../sandbox/initialAppData';
import { accountStateKey, isTrustedStateKey } from '../sandbox/stateStore';
import type { CanvasTool } from './types';

type OpenableTool = Pick<CanvasTool, 'kind' | 'html' | 'title' | 'stateKey'>;

/** Opens a tool in the canvas with its stored state. */
export function openTool({ kind, html, title, stateKey }: OpenableTool): void {
  openCanvas({
    kind,
    code: html,
    title,
    tab: 'preview',
    ...(isTrustedStateKey(stateKey) && { stateKey78: stateKey }),
  });
}

/** Opens a tool in the canvas and passes it new data once it runs. */
export function openToolWithData(
  tool: OpenableTool,
  data: unknown,
  accountId: string | null | undefined,
): void {
  const stateKey = accountStateKey(accountId, tool.stateKey);
  setHydrateHandoff(stateKey, data);
  emitPageEvent('tolva:canvas-hydrate-seq78', { stateKey, data });
  openTool(tool);
}

import { useContext, useState } from 'react';
import { WorkspaceContext } from '../../shell/screens/useWorkspace';
import { extractArtifacts, resolveCanvasOpen } from '../canvas/artifacts';
import { usePageChat } from '../pageChat';
import { findAppKey } from './appKeys';
import { accountStateKey } from './stateStore';

/** Under which key the page of a card keeps its state: the same as in the canvas. One that is only looked
 * at keeps none. */
export function useCardStateKey(html: string, isPreview: boolean): string | undefined {
  const workspace = useContext(WorkspaceContext);
  const { id: threadKey } = usePageChat();
  const [stateKey] = useState(() => {
    if (!workspace || isPreview) return undefined;
    const { selection, selectedMessages, threadsSeq70, cloudSession } = workspace.engine.get();
    const isSelected = selection?.threadId === threadKey;
    const messages = isSelected ? selectedMessages : (threadsSeq70[threadKey] ?? []);
    const request = { kind: 'html', code: html } as const;
    const { list: artifacts, index } = resolveCanvasOpen(extractArtifacts(messages), request);
    const artifact = artifacts[index];
    const accountId = cloudSession?.accountId ?? null;
    return (
      artifact &&
      accountStateKey(accountId, findAppKey({ threadKey, accountId, artifact, artifacts }))
    );
  });
  return stateKey;
}

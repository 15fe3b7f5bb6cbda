import { SandboxHost } from './SandboxHost';
import type { LiveSandboxFrameProps } from './types';
import { useCardStateKey } from './useCardStateKey';

/** Runs the app of a card in the chat. */
export function LiveSandboxFrame(props: LiveSandboxFrameProps) {
  const stateKey = useCardStateKey(props.html, props.isPreview === true);
  return <SandboxHost generation="v2" props={{ ...props, ...(stateKey && { stateKey }) }} />;
}

import { SandboxHost } from './SandboxHost';
import type { LiveSandboxFrameProps } from './types';

/** Runs the app of a card in the chat. */
export const LiveSandboxFrame = (props: LiveSandboxFrameProps) => (
  <SandboxHost generation="v2" props={props} />
);

import { SandboxHost } from './SandboxHost';
import type { LiveSandboxFrameProps } from './sandboxTypes';

/** Runs the app of an HTML card in the chat. */
export const LiveSandboxFrame = (props: LiveSandboxFrameProps) => (
  <SandboxHost protocolVersion="v2" props={props} />
);

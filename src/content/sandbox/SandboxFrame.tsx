import { SandboxHost } from './SandboxHost';
import type { SandboxFrameProps } from './sandboxTypes';

/** Runs an app in the canvas, where it can also store state and the user can pick elements. */
export const SandboxFrame = (props: SandboxFrameProps) => (
  <SandboxHost protocolVersion="v3" props={props} />
);

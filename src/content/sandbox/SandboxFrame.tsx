import { SandboxHost } from './SandboxHost';
import type { SandboxFrameProps } from './types';

/** Runs an app of the canvas, which also keeps state and lets the user pick elements. */
export const SandboxFrame = (props: SandboxFrameProps) => (
  <SandboxHost generation="v3" props={props} />
);

const softwareNames = /swiftshader|llvmpipe|softpipe|software|basic render/i;

function readRendererName(): string | undefined {
  const gl = document.createElement('canvas').getContext('webgl');
  if (!gl) return;
  try {
    const name = String(gl.getParameter(gl.RENDERER));
    // This browser hides the real name behind its own.
    const details = /webkit webgl/i.test(name) && gl.getExtension('WEBGL_debug_renderer_info');
    return details ? String(gl.getParameter(details.UNMASKED_RENDERER_WEBGL)) : name;
  } finally {
    gl.getExtension('WEBGL_lose_context')?.loseContext();
  }
}

function detect(): boolean {
  try {
    const name = readRendererName();
    return name === undefined || softwareNames.test(name);
  } catch {
    return true;
  }
}

let isSoftware: boolean | undefined;

/** Whether the processor does the work of a graphics card. Asked once per page. */
export function isSoftwareWebGl(): boolean {
  isSoftware ??= detect();
  return isSoftware;
}

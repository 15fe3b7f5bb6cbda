const softwareRendererPattern = /swiftshader|llvmpipe|softpipe|software|basic render/i;

function readRendererName(): string | undefined {
  const gl = document.createElement('canvas').getContext('webgl');
  if (!gl) return;
  try {
    const name = String(gl.getParameter(gl.RENDERER));
    // Safari masks the renderer's name unless the debug extension is used.
    const details = /webkit webgl/i.test(name) && gl.getExtension('WEBGL_debug_renderer_info');
    return details ? String(gl.getParameter(details.UNMASKED_RENDERER_WEBGL)) : name;
  } finally {
    gl.getExtension('WEBGL_lose_context')?.loseContext();
  }
}

function detectSoftwareWebGl(): boolean {
  try {
    const name = readRendererName();
    return name === undefined || softwareRendererPattern.test(name);
  } catch {
    return true;
  }
}

let isSoftware: boolean | undefined;

/** True if WebGL runs on the CPU. The check runs once per page. */
export function isSoftwareWebGl(): boolean {
  isSoftware ??= detectSoftwareWebGl();
  return isSoftware;
}

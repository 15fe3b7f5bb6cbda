/** The name of an exported copy, from the name of the artifact's own file. */
export const exportFileName = (fileName: string, extension: 'png' | 'html'): string =>
  `${fileName.replace(/\.(html|svg|mmd)$/i, '')}${extension === 'html' ? '-offline' : ''}.${extension}`;

/** Saves what a data URL in base64 holds. */
export function downloadDataUrl(fileName: string, dataUrl: string): void {
  const comma = dataUrl.indexOf(',');
  const type = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'application/octet-stream';
  const bytes = Uint8Array.from(atob(dataUrl.slice(comma + 1)), (one) => one.charCodeAt(0));
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([bytes], { type }));
  link.download = fileName;
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
  // A big picture is still being read long after the click.
  window.setTimeout(() => URL.revokeObjectURL(link.href), 30_000);
}

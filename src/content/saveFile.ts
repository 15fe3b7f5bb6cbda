/** Makes the browser download a URL as a file with this name. */
export function clickDownloadLink(url: string, name: string, target = ''): void {
  const link = document.createElement('a');
  link.href = url;
  link.download = name;
  link.target = target;
  link.rel = 'noopener noreferrer';
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
}

export function saveBlob(blob: Blob, name: string): void {
  const url = URL.createObjectURL(blob);
  clickDownloadLink(url, name);
  // The browser may still read a large file long after the click.
  setTimeout(() => URL.revokeObjectURL(url), 30_000);
}

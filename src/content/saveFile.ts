/** Lets the browser load an address as a file of the given name. */
export function pressLink(address: string, name: string, target = ''): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.target = target;
  link.rel = 'noopener noreferrer';
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
}

export function saveBlob(blob: Blob, name: string): void {
  const address = URL.createObjectURL(blob);
  pressLink(address, name);
  // A big file is still being read long after the click.
  setTimeout(() => URL.revokeObjectURL(address), 30_000);
}

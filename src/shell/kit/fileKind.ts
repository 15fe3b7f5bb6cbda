/** "PDF" says more than "application/pdf". */
export const fileKind = ({
  name,
  mime = '',
}: {
  name: string;
  mime?: string | undefined;
}): string => (/\.([a-z0-9]{1,5})$/i.exec(name)?.[1] ?? mime.split('/').at(-1) ?? '').toUpperCase();

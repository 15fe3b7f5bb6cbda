/** Returns a short name for a file type, such as "PDF" instead of "application/pdf". */
export const formatFileType = ({
  name,
  mime = '',
}: {
  name: string;
  mime?: string | undefined;
}): string => (/\.([a-z0-9]{1,5})$/i.exec(name)?.[1] ?? mime.split('/').at(-1) ?? '').toUpperCase();

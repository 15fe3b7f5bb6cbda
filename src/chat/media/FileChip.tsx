import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import type { FileChipProps } from './FileButton';

const FileButton = lazyNamed(() => import('./FileButton'), 'FileButton');

/** A link to a file. Few texts have one, so its button comes with the first. */
export function FileChip(props: FileChipProps) {
  // The name stands where it will stay, behind the icon.
  const name = <span style={{ paddingLeft: 20 }}>{props.link.name}</span>;
  return (
    <Suspense fallback={name}>
      <FileButton {...props} />
    </Suspense>
  );
}

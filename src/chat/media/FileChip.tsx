import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import type { FileChipProps } from './FileButton';

const FileButton = lazyNamed(() => import('./FileButton'), 'FileButton');

/** A link to a file in a message text. Few messages have one, so the button loads on demand. */
export function FileChip(props: FileChipProps) {
  // The padding reserves the space of the icon.
  const name = <span style={{ paddingLeft: 20 }}>{props.link.name}</span>;
  return (
    <Suspense fallback={name}>
      <FileButton {...props} />
    </Suspense>
  );
}

/*
 * Looks up the share whose id equals the store's `freshId` and shows its address beside a copy
 * button.
 */
import { LinkField } from '../../shell/kit/LinkField';
import { reveal } from '../../shell/kit/reveal';
import { useStore } from '../../shell/kit/useStore';
import { autofillOffField } from '../forms/autofillFields';
import { CopyButton } from './CopyButton';
import type { ShareSession } from './shareSession';

/** The link that was just created, ready to be taken along. */
export function FreshLink({ session }: { session: ShareSession }) {
  const share = useStore(session.view, ({ shares, freshId }) =>
    shares.find(({ id }) => id === freshId),
  );
  if (!share) return null;
  // Keyed by the share's id, so a newer link mounts a new element and React calls the `reveal` ref
  // again instead of quietly changing the old field.
  return (
    <div key={share.id} ref={reveal} className="canvas-seq78__fresh" data-share-fresh-seq78="">
      <LinkField
        {...autofillOffField('tolva-share-url')}
        className="canvas-seq78__input"
        url={share.url}
      />
      <CopyButton session={session} share={share} data-share-copy-seq78="" />
    </div>
  );
}

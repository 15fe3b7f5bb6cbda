/*
 * Finds the share whose id equals the store's `newLinkId` and shows its address with a copy
 * button.
 */
import { LinkField } from '../../shell/kit/LinkField';
import { reveal } from '../../shell/kit/reveal';
import { useStore } from '../../shell/kit/useStore';
import { autofillOffField } from '../forms/autofillFields';
import { CopyButton } from './CopyButton';
import type { ShareSession } from './shareSession';

/** Shows the link that was just created, with a copy button. */
export function NewShareLink({ session }: { session: ShareSession }) {
  const share = useStore(session.view, ({ shares, newLinkId }) =>
    shares.find(({ id }) => id === newLinkId),
  );
  // `find` gives undefined when no share has that id, so the block takes no room before a link is
  // created or once its share has left the list.
  if (!share) return null;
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

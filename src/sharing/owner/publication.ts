import { SharingApi } from '../../engine/endpoints/sharing';
import { createStore } from '../../engine/store';
import { sharingErrorInfo } from '../sharingErrors';

interface Publication {
  /** A listing that is being published, or whose publication has failed. */
  listing: object | null;
  slug: string | null;
  error: string | null;
  isPublishing: boolean;
}

const noPublication: Publication = { listing: null, slug: null, error: null, isPublishing: false };

/**
 * The latest publication in the showcase. The invite link works even if it fails, so the owner
 * can retry it alone, also from the access console.
 */
export const publication = createStore(noPublication);

export const clearPublication = (): void => publication.set(noPublication);

/** Publishes the listing in the showcase. Resolves to whether this worked. */
export async function publish(listing: object): Promise<boolean> {
  publication.set({ ...noPublication, listing, isPublishing: true });
  try {
    const { slug } = await SharingApi.publishListing(listing);
    publication.set({ ...noPublication, slug: slug || null });
    return true;
  } catch (failure) {
    publication.set({ error: sharingErrorInfo(failure).text, isPublishing: false });
    return false;
  }
}

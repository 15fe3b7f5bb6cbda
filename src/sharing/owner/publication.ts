import { SharingApi } from '../../engine/endpoints/sharing';
import { createStore } from '../../engine/store';
import { sharingErrorInfo } from '../sharingErrors';

interface Publication {
  /** What did not get into the showcase, or is on its way. */
  listing: object | null;
  slug: string | null;
  error: string | null;
  isPublishing: boolean;
}

const none: Publication = { listing: null, slug: null, error: null, isPublishing: false };

/** The last bot that was put into the showcase. Its link works all the same, so that this can be tried
 * again alone, also from the list of codes. */
export const publication = createStore(none);

export const forgetPublication = (): void => publication.set(none);

/** Resolves to whether the bot stands in the showcase now. */
export async function publish(listing: object): Promise<boolean> {
  publication.set({ ...none, listing, isPublishing: true });
  try {
    const { slug } = await SharingApi.publishListing(listing);
    publication.set({ ...none, slug: slug || null });
    return true;
  } catch (failure) {
    publication.set({ error: sharingErrorInfo(failure).text, isPublishing: false });
    return false;
  }
}

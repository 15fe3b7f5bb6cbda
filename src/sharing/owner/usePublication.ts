import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useAction } from '../../shell/kit/useAction';
import { sharingErrorInfo } from '../sharingErrors';

/** Puts a bot into the showcase. Its link works all the same, so this can be tried again alone. */
export function usePublication() {
  const { run, running, error } = useAction((failure) => sharingErrorInfo(failure).text);
  const [slug, setSlug] = useState<string | null>(null);
  const publish = (listing: object) =>
    run('publish', async () => {
      const published = await SharingApi.publishListing(listing);
      setSlug(published.slug || null);
    });
  return { publish, isPublishing: running !== null, error, slug };
}

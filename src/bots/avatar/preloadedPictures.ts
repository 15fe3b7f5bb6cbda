import { getLionUrl, getPortraitUrl } from './avatarPicture';
import { mascotRoles } from './looks/catalogue';
import { readMascotLooks } from './looks/lookStore';
import { currentMascotPack } from './looks/packStore';

function getPictureUrls(): string[] {
  const lions = [...readMascotLooks().values()].flatMap(({ custom }) =>
    custom?.kind === 'lion' ? [getLionUrl(custom.id)] : [],
  );
  return currentMascotPack() === 'portraits'
    ? [...lions, ...mascotRoles.map(getPortraitUrl)]
    : lions;
}

/**
 * Preloads the avatar images while the list of bots loads. The array keeps them in memory until
 * the first render.
 */
export const preloadedPictures = [...new Set(getPictureUrls())].map((src) => {
  const image = new Image();
  image.src = src;
  return image;
});

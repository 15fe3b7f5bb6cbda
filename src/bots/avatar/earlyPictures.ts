import { lionPicture, portraitPicture } from './avatarPicture';
import { mascotRoles } from './looks/catalogue';
import { readMascotLooks } from './looks/lookStore';
import { currentMascotPack } from './looks/packStore';

function listPictures(): string[] {
  const lions = [...readMascotLooks().values()].flatMap(({ custom }) =>
    custom?.kind === 'lion' ? [lionPicture(custom.id)] : [],
  );
  return currentMascotPack() === 'portraits'
    ? [...lions, ...mascotRoles.map(portraitPicture)]
    : lions;
}

/** The pictures of chosen faces load while the bots are asked for, and stay for the first paint. */
export const earlyPictures = [...new Set(listPictures())].map((src) => {
  const image = new Image();
  image.src = src;
  return image;
});

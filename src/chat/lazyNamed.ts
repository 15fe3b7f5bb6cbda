export { lazyNamed } from '../shell/kit/lazyNamed';

/** Made by `scripts/build/pageScripts.ts`. */
declare module '*?script' {
  const script: string;
  export default script;
}

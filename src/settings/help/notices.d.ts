/**
 * Types the virtual text module, whose default export is one string.
 */
declare module 'virtual:notices' {
  const text: string;
  export default text;
}

declare module 'virtual:texts/first-en' {
  const entries: import('./tables').TextEntry[];
  export default entries;
}

declare module 'virtual:texts/first-ru' {
  const entries: import('./tables').TextEntry[];
  export default entries;
}

declare module 'virtual:texts/all' {
  const rows: import('./tables').TextRow[];
  export default rows;
}

declare module 'virtual:texts/first-en' {
  const entries: import('./textTables').TextEntry[];
  export default entries;
}

declare module 'virtual:texts/first-ru' {
  const entries: import('./textTables').TextEntry[];
  export default entries;
}

declare module 'virtual:texts/all' {
  const rows: import('./textTables').TextRow[];
  export default rows;
}

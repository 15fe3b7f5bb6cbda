/** The desktop companion puts its bridge into the page, older ones under the second name. */
export function hasDesktopBridge(page: object = window): boolean {
  const { tolvaDesktop, tolvaBridge } = page as { tolvaDesktop?: unknown; tolvaBridge?: unknown };
  return Boolean(tolvaDesktop || tolvaBridge);
}

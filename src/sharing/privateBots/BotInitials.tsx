/** Returns "TA" for "Tax assistant", and "?" for a title without letters or digits. */
function getInitials(title: string): string {
  const words = title
    .replace(/^@/, '')
    .replace(/[^\p{L}\p{N}\s.]/gu, ' ')
    .split(/\s+/)
    .filter(Boolean);
  const letters = words.slice(0, 2).map((word) => [...word][0]);
  return letters.join('').toUpperCase() || '?';
}

export const BotInitials = ({ title }: { title: string }) => (
  <span className="r20c-face" aria-hidden="true">
    {getInitials(title)}
  </span>
);

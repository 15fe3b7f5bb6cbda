/**
 * Draws a labelled list of scopes, where each scope is its own React key and so must occur only
 * once in the list.
 */
interface ScopeListProps {
  label: string;
  scopes: readonly string[];
  dataAttributes: Record<`data-${string}`, string>;
}

/** The OAuth scopes that the connection requests. */
export function ScopeList({ label, scopes, dataAttributes }: ScopeListProps) {
  return (
    <div className="wave1-scopes" {...dataAttributes}>
      <span>{label}</span>
      <ul>
        {scopes.map((scope) => (
          <li key={scope}>
            <code>{scope}</code>
          </li>
        ))}
      </ul>
    </div>
  );
}

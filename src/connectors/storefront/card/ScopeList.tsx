interface ScopeListProps {
  label: string;
  scopes: readonly string[];
  marks: Record<`data-${string}`, string>;
}

/** What the service lets the bots see, in the provider's own words. */
export function ScopeList({ label, scopes, marks }: ScopeListProps) {
  return (
    <div className="wave1-scopes" {...marks}>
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

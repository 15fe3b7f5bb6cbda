/** A list of labels and values in a settings card. */
export function SettingsFacts({
  facts,
}: {
  facts: readonly (readonly [string, string | number])[];
}) {
  return (
    <dl className="settings-facts">
      {facts.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

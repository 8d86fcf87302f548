import './UsageTiles.css'

export interface Tile {
  label: string
  value: string
  note?: string
}

/** The sums of a report, at a glance. */
export const UsageTiles = ({ tiles }: { tiles: readonly Tile[] }) => (
  <dl className="usage-tiles">
    {tiles.map(({ label, value, note }) => (
      <div key={label}>
        <dt>{label}</dt>
        <dd>{value}</dd>
        {note && <dd>{note}</dd>}
      </div>
    ))}
  </dl>
)

const WIDTHS = ['38%', '46%', '58%', '44%']

/** The shape of the Spaces, which are on their way. */
export const SpacesSkeleton = () => (
  <div className="file-tree-skeleton" role="status" aria-label="Loading Spaces">
    {WIDTHS.map((width) => (
      <span key={width} style={{ width }} />
    ))}
  </div>
)

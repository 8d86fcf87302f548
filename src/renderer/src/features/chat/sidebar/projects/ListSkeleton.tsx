const WIDTHS = ['58%', '84%', '70%', '78%', '46%']

/** The shape of a group with its chats, which are on their way. */
export const ListSkeleton = () => (
  <div className="project-list-skeleton" role="status" aria-label="Loading chats">
    {WIDTHS.map((width) => (
      <span key={width} style={{ width }} />
    ))}
  </div>
)

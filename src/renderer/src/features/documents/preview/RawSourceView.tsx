/** A text exactly as it is stored. */
export const RawSourceView = ({ contents, label }: { contents: string; label: string }) => (
  <pre className="raw-source" role="region" aria-label={label} tabIndex={0}>
    {contents}
  </pre>
)

import './LoadingLabel.css'

/** What a busy control is doing, followed by three dots that come and go. */
export function LoadingLabel({ label }: { label: string }) {
  return (
    <span className="loading-label">
      {label}
      <span className="loading-label-dots" aria-hidden="true">
        <span>.</span>
        <span>.</span>
        <span>.</span>
      </span>
    </span>
  )
}

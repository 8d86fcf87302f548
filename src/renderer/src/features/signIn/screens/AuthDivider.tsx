import './AuthDivider.css'

/** A line across a form, with a word that says how both sides belong together. */
export const AuthDivider = ({ label = 'or' }: { label?: string }) => (
  <div className="auth-divider" role="separator">
    {label}
  </div>
)

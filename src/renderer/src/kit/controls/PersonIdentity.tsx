/*
 * Shows a person by name with the address below, or by the address alone where there is no name.
 */
import './PersonIdentity.css'

export interface PersonIdentityProps {
  name?: string | null
  email: string
  isSelf?: boolean
  detail?: string
  /** A further line, for instance with dates. */
  note?: string
}

/** A person in a list of accounts or invitations. */
export function PersonIdentity({ name, email, isSelf = false, detail, note }: PersonIdentityProps) {
  // A name of nothing but spaces is empty once trimmed, which `||` passes over and `??` would not.
  const primary = name?.trim() || email
  // An address that already stands as the name isn't repeated, and a missing part leaves no stray
  // dot.
  const secondary = [primary !== email && email, detail].filter(Boolean).join(' · ')
  // Destructuring takes a whole code point, so an emoji isn't cut in half.
  const [initial = '?'] = primary.trim()
  return (
    <div className="person-identity">
      <span className="person-identity-avatar" aria-hidden="true">
        {initial.toUpperCase()}
      </span>
      <div className="person-identity-text">
        <div className="person-identity-name">
          <span title={primary}>{primary}</span>
          {isSelf && <span className="person-identity-self">You</span>}
        </div>
        {secondary && (
          <div className="person-identity-detail" title={secondary}>
            {secondary}
          </div>
        )}
        {note && <small className="person-identity-note">{note}</small>}
      </div>
    </div>
  )
}

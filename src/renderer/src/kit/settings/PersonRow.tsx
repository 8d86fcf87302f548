import type { ReactNode } from 'react'
import { classNames } from '../controls/classNames'
import { PersonIdentity, type PersonIdentityProps } from '../controls/PersonIdentity'
import './rows.css'

interface PersonRowProps extends PersonIdentityProps {
  /** Has just been added. */
  isNew?: boolean
  /** What can be done with them: buttons show with the pointer or the focus. */
  children?: ReactNode
}

/** A person in a list of members, accounts or invitations. */
export const PersonRow = ({ isNew = false, children, ...person }: PersonRowProps) => (
  <li className={classNames('settings-row', isNew && 'settings-row--new')}>
    <PersonIdentity {...person} />
    {children && (
      <div className="settings-row-actions" role="group" aria-label={person.name || person.email}>
        {children}
      </div>
    )}
  </li>
)

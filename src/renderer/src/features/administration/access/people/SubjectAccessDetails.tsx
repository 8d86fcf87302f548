/*
 * Loads the access of one subject and shows its Roles, capabilities and Spaces, with a button that
 * leads back. The read goes through useResource, keyed by the subject and given the access
 * revision, and its result feeds three independent parts: failure, loading and details. Details
 * itself only lays out a record that has been loaded and asks for nothing more.
 */
import { PersonIdentity } from '@renderer/kit/controls/PersonIdentity'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { LoadingRows } from '@renderer/kit/settings/ListRest'
import type { SubjectAccess } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { useAccessProfile } from '../../knownAccess'
import { capabilityList } from '../capabilities/capabilityLabels'
import { useAccessApi } from '../useAccessApi'
import './SubjectAccessDetails.css'

interface SubjectAccessDetailsProps {
  subjectId: string
  onClose(): void
}

/** All that somebody may do, wherever they have it from. */
export function SubjectAccessDetails({ subjectId, onClose }: SubjectAccessDetailsProps) {
  const api = useAccessApi()
  const { revision } = useAccessProfile()
  const { data, error, loading, refreshing, refresh } = useResource(
    async () => {
      // The record must carry the id that was asked for. Throwing on a mismatch means it is not
      // returned as data, so one person's Roles are not shown as those of another.
      const access = await api.getSubjectAccess(subjectId)
      if (access.subject_id !== subjectId)
        throw new Error('The deployment answered for somebody else.')
      return access
    },
    { key: subjectId, revision },
  )
  useFocusReturn()
  // Error and data are tested separately, not as alternatives: if a refresh fails while earlier
  // data is still held, the failure stands above the details and does not replace them.
  return (
    <>
      <BackButton autoFocus className="subject-access-back" onClick={onClose}>
        Close access details
      </BackButton>
      {error && (
        <ReadFailure
          text={formatLoomwellError(error)}
          retry="Retry access lookup"
          isRetrying={refreshing}
          onRetry={() => void refresh()}
        />
      )}
      {loading && <LoadingRows text="Loading access…" />}
      {data && <Details {...data} />}
    </>
  )
}

function Details({ capabilities, roles, spaces, subject }: SubjectAccess) {
  const { active, display_name, email } = subject
  // The || also passes over an empty string, which ?? would keep. An empty display_name with an
  // email therefore shows the email as the name, and with neither the heading and the section's
  // label still have something to say.
  const name = display_name || email || 'Unnamed person'
  return (
    <section className="subject-access" aria-label={`Access for ${name}`}>
      <header>
        <PersonIdentity name={name} email={email ?? ''} />
        <StatusPill tone={active ? 'good' : 'neutral'}>{active ? 'Active' : 'Inactive'}</StatusPill>
      </header>
      <h3>Roles</h3>
      <ul>
        {roles.map(({ id, name: role }) => (
          <li key={id}>{role}</li>
        ))}
        {roles.length === 0 && <li>No assigned Roles.</li>}
      </ul>
      <h3>System capabilities</h3>
      <p>{capabilityList(capabilities)}</p>
      <h3>Accessible Spaces</h3>
      <ul>
        {spaces.map(({ level, name: space, space_id }) => (
          <li key={space_id}>
            {space} <span>{level}</span>
          </li>
        ))}
        {spaces.length === 0 && <li>No accessible shared Spaces.</li>}
      </ul>
    </section>
  )
}

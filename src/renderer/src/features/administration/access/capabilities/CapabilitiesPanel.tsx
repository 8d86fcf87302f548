/*
 * Shows which capabilities a Role has, either as plain text or as an editor with switches. Both
 * views sort the catalogue into the same groups and read what is granted from a list of keys. The
 * editor holds no draft of its own: a switch or a bulk checkbox computes a whole new list and
 * passes it up, and the display follows once that list comes back as the value. Saving is not done
 * here either, as the footer only asks for a review or cancels.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingsColumn } from '@renderer/kit/settings/SettingsFrame'
import type { AccessCapability } from '@renderer/services/loomwell/access/accessRecords'
import { BulkCapabilityControl, OUTSIDE_OWN_RIGHTS } from './BulkCapabilityControl'
import './CapabilitiesPanel.css'

/**
 * The order in which these groups appear. A group that is missing here is still shown, after
 * these, in the order in which the catalogue first mentions it.
 */
const GROUPS = ['administration', 'configuration', 'review', 'knowledge']

interface CapabilityGroup {
  label: string
  entries: readonly AccessCapability[]
}

/** Those of a newer deployment stand last: nobody grants what they don't see. */
function groupsOf(catalogue: readonly AccessCapability[]): CapabilityGroup[] {
  // A Set keeps the order of insertion and drops repeats. With a catalogue of the groups 'extra',
  // 'review', 'extra' it holds the four known names and then 'extra', and the filter below leaves
  // 'review', 'extra'.
  const names = new Set([...GROUPS, ...catalogue.map(({ group }) => group)])
  return [...names]
    .map((name) => ({
      label: plainWords(name),
      entries: catalogue.filter(({ group }) => group === name),
    }))
    .filter(({ entries }) => entries.length > 0)
}

interface CapabilitiesProps {
  catalogue: readonly AccessCapability[]
  /** The keys that are granted, or would be. */
  value: readonly string[]
}

const EMPTY = <p className="settings-empty">Capability catalogue unavailable. Refresh to retry.</p>

/** What a Role allows. */
export const RoleCapabilities = ({ catalogue, value }: CapabilitiesProps) => (
  <section className="capability-groups" aria-label="Role capabilities">
    {groupsOf(catalogue).map(({ label, entries }) => (
      <section key={label} className="capability-group">
        <header>
          <h3>{label}</h3>
        </header>
        {entries.map(({ key, label: name }) => {
          // Looked up from the catalogue's side, so a granted key that the catalogue does not
          // contain gets no row.
          const isGranted = value.includes(key)
          return (
            <div key={key} className={classNames(!isGranted && 'capability--absent')}>
              <span>{name}</span>
              <small>{isGranted ? 'Granted' : 'Not granted'}</small>
            </div>
          )
        })}
      </section>
    ))}
    {catalogue.length === 0 && EMPTY}
  </section>
)

interface CapabilitiesEditorProps extends CapabilitiesProps {
  roleName: string
  /** What the Role allows now. */
  committed: readonly string[]
  /** The keys that the person may grant or remove. */
  grantable: readonly string[]
  hasChanges: boolean
  isBusy: boolean
  /** Why the changes can't be reviewed now. */
  obstacle: string | false
  /** What has to be said above the capabilities. */
  children?: React.ReactNode
  /**
   * Gets the complete new list, not the difference. The switches move only when it is handed back
   * as the value.
   */
  onChange(value: readonly string[]): void
  onCancel(): void
  onReview(): void
}

/** All capabilities on one page, with a switch for each. */
export function CapabilitiesEditor(props: CapabilitiesEditorProps) {
  const { catalogue, value, roleName, grantable, hasChanges, isBusy, obstacle } = props
  const { children, onCancel, onChange, onReview } = props
  const heading = useRef<HTMLHeadingElement>(null)
  const cancel = useRef<HTMLButtonElement>(null)
  // Runs once, on mount. Focus inside the section also makes Escape work at once, since the key
  // handler hears only events from within it. The heading takes focus through its tabIndex of -1,
  // which keeps it out of the Tab order.
  useEffect(() => heading.current?.focus(), [])

  /** Goes back to the Role. Only the button drops changes. */
  function goBackByKey(event: KeyboardEvent) {
    // A control inside that has already used Escape for itself marks the event as handled, and
    // then the editor must stay open. The editor marks it in the same way for handlers further
    // out.
    if (event.key !== 'Escape' || event.defaultPrevented) return
    event.preventDefault()
    if (hasChanges || isBusy) cancel.current?.focus()
    else onCancel()
  }

  // Limits the bulk checkboxes to keys that the person may grant, so the others are neither
  // changed nor counted for the tick. With entries a, b, c, grantable a and c, and value [b],
  // switching all on gives [b, a, c], and switching all off again gives [b]. An empty result
  // disables the checkbox.
  const grantableIn = (entries: readonly AccessCapability[]) =>
    entries.map(({ key }) => key).filter((key) => grantable.includes(key))

  return (
    <section
      className="capabilities-editor"
      aria-label="Edit Role capabilities"
      onKeyDown={goBackByKey}
    >
      <SettingsColumn name="capabilities">
        <BackButton className="settings-back" onClick={onCancel}>
          Back to {roleName}
        </BackButton>
        <header className="capabilities-header">
          <h2 ref={heading} tabIndex={-1}>
            Capabilities · {roleName}
          </h2>
          <span>
            {value.length} of {catalogue.length} enabled
          </span>
          <BulkCapabilityControl
            label="All capabilities"
            keys={grantableIn(catalogue)}
            value={value}
            waiting={isBusy}
            onChange={onChange}
          />
        </header>
        {children}
        <div className="capability-groups">
          {groupsOf(catalogue).map(({ label, entries }) => (
            <section key={label} className="capability-group">
              <header>
                <h3>{label}</h3>
                <small>
                  {entries.filter(({ key }) => value.includes(key)).length} of {entries.length}{' '}
                  enabled
                </small>
                <BulkCapabilityControl
                  label="All"
                  ariaLabel={`All ${label}`}
                  keys={grantableIn(entries)}
                  value={value}
                  waiting={isBusy}
                  onChange={onChange}
                />
              </header>
              {entries.map((entry) => (
                <CapabilitySwitch key={entry.key} entry={entry} {...props} />
              ))}
            </section>
          ))}
        </div>
        {catalogue.length === 0 && EMPTY}
      </SettingsColumn>
      <footer className="pending-bar">
        <span>{hasChanges ? 'Pending changes' : 'No changes'}</span>
        <Button ref={cancel} waiting={isBusy} onClick={onCancel}>
          Cancel
        </Button>
        <SaveButton isSaving={isBusy} isChanged={hasChanges} problem={obstacle} onClick={onReview}>
          Review changes
        </SaveButton>
      </footer>
    </section>
  )
}

/**
 * Marks a row as changed by comparing it with what the Role allows now, not by remembering clicks:
 * with committed [a] and value [a, b], only b is marked, and switching b off clears the mark. A
 * key that is switched off and on again moves to the end of the list, so its order carries no
 * meaning here.
 */
function CapabilitySwitch({
  entry: { key, label },
  ...props
}: CapabilitiesEditorProps & { entry: AccessCapability }) {
  const { committed, grantable, isBusy, onChange, value } = props
  const isOn = value.includes(key)
  // A key outside the person's rights still shows whether it is on, but is locked both ways: it
  // can be neither granted nor removed.
  const isGrantable = grantable.includes(key)
  return (
    <div className={classNames(isOn !== committed.includes(key) && 'capability--changed')}>
      <span>
        {label}
        {!isGrantable && <small>Outside your grant ceiling</small>}
      </span>
      <SlideToggle
        label={label}
        checked={isOn}
        disabled={!isGrantable && OUTSIDE_OWN_RIGHTS}
        waiting={isBusy}
        onChange={(on) => onChange(on ? [...value, key] : value.filter((each) => each !== key))}
      />
    </div>
  )
}

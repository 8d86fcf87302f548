/*
 * Asks where a blueprint goes and sends the answer off to be planned. The outer form waits for the
 * install locations and shows the fields only once they have been read without an error. The
 * fields hold no state of their own: they read the installation's choice store and write to it
 * through choose, so typed values outlive a reload of the locations. Submitting calls review,
 * which moves the installation on to its next step or brings back an error to show under the
 * button.
 */
import { ArrowLeft } from 'lucide-react'
import { type FormEvent, useRef } from 'react'
import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { CheckBox } from '@renderer/kit/controls/CheckBox'
import { ComboBox } from '@renderer/kit/controls/ComboBox'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextField } from '@renderer/kit/controls/TextField'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import type { InstallLocation } from '@renderer/services/loomwell/blueprints/blueprintsClient'
import { useFirstFocus } from '../useFirstFocus'
import { missingChoice, skillNameIn } from './choice'
import type { Installation } from './createInstallation'
import './InstallForm.css'

interface InstallFormProps {
  installation: Installation
  isPlanning: boolean
  error: string
  onBackToDetails(): void
}

/** Where the blueprint goes. Older deployments also ask for the names of what it brings. */
export function InstallForm(props: InstallFormProps) {
  const { detail, locations, readLocations } = props.installation
  // An older list of locations can still be there while a new one loads or after that has failed,
  // so data alone is not enough to show the form.
  const { data, error, isLoading } = useStore(locations.store)
  return (
    <div className="blueprint-step blueprint-install">
      <Button variant="ghost" className="blueprint-back" onClick={props.onBackToDetails}>
        <ArrowLeft />
        Back to Blueprint details
      </Button>
      <h3>Where do you want to install?</h3>
      <p className="blueprint-lead">
        Choose a home for {detail.title}. You’ll review what’s included before installing.
      </p>
      {isLoading && <WaitingCard>Loading install locations…</WaitingCard>}
      {error && <ReadFailure isAlone text={error} onRetry={() => void readLocations()} />}
      {data && !isLoading && !error && <ChoiceForm {...props} offered={data} />}
    </div>
  )
}

/**
 * The space "~" is the personal one, so it reads "Only you"; every other value reads "Space".
 */
const hintOf = ({ target_space }: InstallLocation) => (target_space === '~' ? 'Only you' : 'Space')

function ChoiceForm({
  installation,
  offered,
  isPlanning,
  error,
}: InstallFormProps & { offered: readonly InstallLocation[] }) {
  // Each choose also calls backToChoice in the installation: it aborts a plan that is being made,
  // clears the error and drops the operation id, so that a plan cannot belong to an older choice.
  const { choice, choose, detail, version } = installation
  const chosen = useStore(choice)
  const form = useRef<HTMLFormElement>(null)
  useFirstFocus(form)
  // The reason in words, or an empty string. It goes to the submit button as its disabled value,
  // so the empty string leaves the button usable.
  const missing = missingChoice(chosen, detail, version)
  // Stands after all hooks, since React needs the same hooks in the same order on every render.
  if (offered.length === 0) return <p>No install locations are available for this account.</p>

  function submit(event: FormEvent) {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault()
    // No check is needed here: review returns at once while a plan is being made or something is
    // still missing, and it puts its failures into the step.
    void installation.review()
  }

  return (
    <form ref={form} onSubmit={submit}>
      <label className="field">
        <span className="field-label">Install location</span>
        <ComboBox
          ariaLabel="Install location"
          appearance="search"
          placeholder="Search for a Space…"
          emptyLabel="No locations match your search."
          value={chosen.targetSpace}
          options={offered.map((location) => ({
            value: location.target_space,
            label: location.name,
            hint: hintOf(location),
          }))}
          waiting={isPlanning}
          onChange={(targetSpace) => choose({ targetSpace })}
        />
      </label>
      {version === 1 && detail.counts.documents > 0 && (
        <TextField
          label="Document folder name"
          hint="The reusable document scaffold lands in this top-level folder."
          value={chosen.documentFolder}
          onChange={({ target }) => choose({ documentFolder: target.value })}
        />
      )}
      {version === 2 ? (
        <IncludedSkills skills={detail.skills} />
      ) : (
        <SkillNames installation={installation} />
      )}
      <Button type="submit" variant="primary" size="md" loading={isPlanning} disabled={missing}>
        Review destinations
      </Button>
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </form>
  )
}

/**
 * A skill whose package path is just its name shows its description. With the name "brief" and the
 * path "writing/brief" the path is shown instead, which tells where in the package it lies.
 */
const IncludedSkills = ({ skills }: Pick<Installation['detail'], 'skills'>) => (
  <section aria-label="Included skill folders" className="blueprint-included">
    <h4>Included skills · {skills.length}</h4>
    <ul>
      {skills.map(({ description, name, package_path }) => (
        <li key={package_path}>
          <b>{name}</b>
          <span>{package_path === name ? description : package_path}</span>
        </li>
      ))}
    </ul>
    <p className="field-hint">These skills will keep their original names.</p>
  </section>
)

/**
 * Both records go by the package path, not the name. The store merges only the top level of a
 * change, so skillNames is spread by hand; without that, typing one name would drop the others. A
 * skill that is unticked keeps its typed name for when it is ticked again.
 */
function SkillNames({ installation: { choice, choose, detail } }: { installation: Installation }) {
  const chosen = useStore(choice)
  const { leftOut, skillNames } = chosen
  return (
    <fieldset className="blueprint-names">
      <legend className="field-label">Skill names</legend>
      {detail.skills.map((skill) => {
        const { name, package_path: path } = skill
        return (
          <div key={path}>
            <CheckBox
              checked={!leftOut.includes(path)}
              onChange={(isIncluded) => {
                // Taking the path out first keeps it from standing in the list twice. With ["a",
                // "b"] left out, ticking "a" gives ["b"], and unticking "c" gives ["a", "b", "c"].
                const others = leftOut.filter((each) => each !== path)
                choose({ leftOut: isIncluded ? others : [...others, path] })
              }}
            >
              Install {name}
            </CheckBox>
            <TextField
              hideLabel
              label={`Destination name for ${name}`}
              value={skillNameIn(chosen, skill)}
              onChange={({ target }) =>
                choose({ skillNames: { ...skillNames, [path]: target.value } })
              }
            />
          </div>
        )
      })}
    </fieldset>
  )
}

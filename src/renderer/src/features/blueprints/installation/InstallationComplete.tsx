/*
 * Tells what an installation has written and offers the next step. The package version decides the
 * shape: version 2 lists each skill folder with its created and skipped paths and offers a setup
 * with an agent, while other versions show only a closing text and Done. The progress of that
 * setup comes from the installation's settingUp store, and the result itself stays unchanged while
 * it runs.
 */
import { CircleCheck, Folder } from 'lucide-react'
import { useRef } from 'react'
import { useStore } from 'zustand'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type {
  Installation as InstallationResult,
  InstalledSkill,
  SkippedPath,
} from '@renderer/services/loomwell/blueprints/installationRecords'
import { useFirstFocus } from '../useFirstFocus'
import type { Installation } from './createInstallation'
import './InstallationComplete.css'

interface InstallationCompleteProps {
  installation: Installation
  result: InstallationResult
  onSetUp(): void
  onClose(): void
  onOpenFolder(path: string): void
}

/** What was created, and how to go on. */
export function InstallationComplete(props: InstallationCompleteProps) {
  const { installation, onClose, onOpenFolder, onSetUp, result } = props
  const { error, isSaving, notice } = useStore(installation.settingUp.store)
  // Belongs to one button at a time: to the setup button in version 2, otherwise to Done.
  const first = useRef<HTMLButtonElement>(null)
  useFirstFocus(first)
  // Goes by the version and not by the number of skills. A version 2 result without any installed
  // skill still gets this layout, but its setup button is disabled with a reason.
  const hasSkills = installation.version === 2
  // The notice is looked at first, then whether the setup is running. With neither, as after an
  // attempt that left only an error, it reads "not started" and the button can be pressed again.
  // One setup covers the whole installation, so each skill shows the same words.
  const setup = notice ? 'conversation opened' : isSaving ? 'starting' : 'not started'
  const replayed = result.replayed && (
    <p role="status">The completed installation was safely replayed.</p>
  )
  return (
    <div className="blueprint-step blueprint-complete">
      <CircleCheck />
      <h3>{hasSkills ? 'Skill folders installed' : 'Installation complete'}</h3>
      <p className="blueprint-lead">
        {hasSkills
          ? 'The folders are in the selected Space. Templates have not been filed into your working folders yet.'
          : 'The content is now ordinary Space content and can be edited normally.'}
      </p>
      {replayed}
      {hasSkills && (
        <ul aria-label="Installed Blueprint skills">
          {result.installed_skills.map((skill) => (
            <SkillOutcome
              key={skill.package_path}
              skill={skill}
              result={result}
              setup={setup}
              onOpenFolder={onOpenFolder}
            />
          ))}
        </ul>
      )}
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <div className="blueprint-next">
        {hasSkills && !notice && (
          <Button
            ref={first}
            variant="primary"
            size="md"
            loading={isSaving}
            disabled={result.installed_skills.length === 0 && 'No skill was installed.'}
            onClick={onSetUp}
          >
            {isSaving ? 'Starting setup' : 'Get started with Agent'}
          </Button>
        )}
        <Button ref={hasSkills ? undefined : first} size="md" onClick={onClose}>
          Done
        </Button>
      </div>
    </div>
  )
}

interface SkillOutcomeProps {
  skill: InstalledSkill
  result: InstallationResult
  setup: string
  onOpenFolder(path: string): void
}

/**
 * The result lists paths for the whole installation, so each skill picks out its own here.
 */
function SkillOutcome({ skill: { name, path }, result, setup, onOpenFolder }: SkillOutcomeProps) {
  // The slash keeps neighbours apart: for "team/brief" it takes in "team/brief" and
  // "team/brief/a.md", but not "team/briefing/a.md".
  const isIn = (each: { path: string }) => each.path === path || each.path.startsWith(`${path}/`)
  const created = result.created.filter(isIn)
  const skipped = result.skipped.filter(isIn)
  // The folder is new only if its own path is among the created ones. It then counts as well: a
  // new folder with one file reads "Folder created · 2 created", and an existing folder that got
  // one file reads "already existed · 1 created".
  const isNew = created.some((each) => each.path === path)
  return (
    <li>
      <b>{name}</b>
      <code>{formatLoomwellPathForDisplay(path)}</code>
      <Button variant="ghost" size="xs" onClick={() => onOpenFolder(path)}>
        <Folder />
        Open folder
      </Button>
      <p>
        Folder {isNew ? 'created' : 'already existed'} · {created.length} created · {skipped.length}{' '}
        skipped
      </p>
      {created.length > 0 && (
        <p>
          <b>Created:</b>{' '}
          {created.map((each) => formatLoomwellPathForDisplay(each.path)).join(', ')}
        </p>
      )}
      {skipped.length > 0 && (
        <p>
          <b>Skipped:</b>
          {skipped.map((each) => (
            <span key={each.path}>{wordSkipped(each)}</span>
          ))}
        </p>
      )}
      <p>Agent setup: {setup}</p>
    </li>
  )
}

/**
 * The reason adds only the word "folder"; any other reason reads "already exists; left unchanged".
 */
const wordSkipped = ({ path, reason }: SkippedPath) =>
  `${formatLoomwellPathForDisplay(path)} — ${reason === 'existing_folder' ? 'folder ' : ''}already exists; left unchanged`

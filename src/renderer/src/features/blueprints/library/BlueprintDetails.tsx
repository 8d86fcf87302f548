/*
 * Shows one blueprint from the library's stores, together with the button that begins its
 * installation. What appears is decided in a fixed order: nothing selected, a failed read, no
 * details yet, then the full details. While the details are missing, the item from the list can
 * already supply the head. Retrying and installing are handed back to the library, whose stores
 * then bring about the next render.
 */
import { BookOpen, Sparkles } from 'lucide-react'
import { useRef } from 'react'
import { useStore } from 'zustand'
import { ForeignMarkdown } from '@renderer/features/markdown'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import type {
  BlueprintDetail,
  BlueprintItem,
} from '@renderer/services/loomwell/blueprints/blueprintRecords'
import type { BlueprintStatus } from '@renderer/services/loomwell/blueprints/blueprintStatus'
import { useFirstFocus } from '../useFirstFocus'
import { type BlueprintLibrary, isInstallable } from './createLibrary'
import { installLabel, statusText } from './statusTexts'

interface BlueprintDetailsProps {
  library: BlueprintLibrary
  status: BlueprintStatus
  /** What the list knows of it already. */
  item: BlueprintItem | undefined
}

export function BlueprintDetails({ library, status, item }: BlueprintDetailsProps) {
  const { hasChanged, selected } = useStore(library.store)
  const { data: detail, error, isLoading } = useStore(library.details.store)
  if (selected === null) {
    return (
      <EmptyNote icon={<BookOpen />} title="Select a Blueprint to inspect its skills and preview.">
        {null}
      </EmptyNote>
    )
  }
  // The error is tested before the data, so it hides any details that are still in the store.
  if (error) return <ReadFailure isAlone text={error} onRetry={library.retryDetails} />
  if (!detail) {
    return (
      <div className="blueprint-text">
        {item && <BlueprintHead item={item} />}
        <WaitingCard>Loading Blueprint detail…</WaitingCard>
      </div>
    )
  }
  // The text and the button are both keyed by slug: another blueprint gets new elements and a
  // newly mounted button, while a repeated read of the same one keeps them.
  return (
    <>
      <div className="blueprint-text" key={detail.slug}>
        {isLoading && (
          <p className="blueprint-updating" role="status">
            Updating Blueprint details…
          </p>
        )}
        {hasChanged && (
          <p className="blueprint-changed" role="status">
            This Blueprint changed. Its details were refreshed; review destinations again before
            installing.
          </p>
        )}
        <BlueprintHead item={detail} />
        <Contents detail={detail} />
      </div>
      <footer>
        <InstallButton
          key={detail.slug}
          label={installLabel(status)}
          obstacle={!isInstallable(status) && statusText(status).text}
          isWaiting={isLoading}
          onInstall={library.beginInstallation}
        />
      </footer>
    </>
  )
}

const BlueprintHead = ({ item }: { item: BlueprintItem }) => (
  <>
    <span className="blueprint-category">{item.category.name}</span>
    <h3>{item.title}</h3>
    <p className="blueprint-lead">{item.description}</p>
  </>
)

/**
 * Entries are keyed by package path, so two skills with the same name stay apart. The path is
 * printed only where it differs from the name.
 */
const Contents = ({ detail: { readme_preview: readme, skills } }: { detail: BlueprintDetail }) => (
  <>
    <h4>Skills</h4>
    <ul className="blueprint-skills">
      {skills.map(({ description, name, package_path }) => (
        <li key={package_path}>
          <Sparkles />
          <div>
            <b>{name}</b>
            <p>{description}</p>
            {package_path !== name && <code>{package_path}</code>}
          </div>
        </li>
      ))}
    </ul>
    {readme && (
      <>
        <h4>README preview</h4>
        <div className="blueprint-readme">
          <ForeignMarkdown text={readme.markdown} />
        </div>
        {readme.truncated && <p className="blueprint-truncated">Preview truncated for safety.</p>}
      </>
    )}
  </>
)

interface InstallButtonProps {
  label: string
  /**
   * The reason why nothing can be installed, handed to the button as its disabled value; false
   * leaves it enabled.
   */
  obstacle: string | false
  /**
   * True while the details are being read. The library's beginInstallation refuses during that
   * time as well.
   */
  isWaiting: boolean
  onInstall(): void
}

function InstallButton({ label, obstacle, isWaiting, onInstall }: InstallButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  useFirstFocus(button)
  return (
    <Button
      ref={button}
      variant="primary"
      size="md"
      block
      disabled={obstacle}
      waiting={isWaiting}
      onClick={onInstall}
    >
      {label}
    </Button>
  )
}

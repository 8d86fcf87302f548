/*
 * Shows the classification of a node, as a select for those who may change it and as fixed text
 * otherwise. The control keeps its own copy of the projection, because a change made here or
 * elsewhere can be newer than what the host has read. Choosing a value sends the change; the copy
 * is replaced when a node change is announced or the host hands over different content.
 */
import { CircleAlert, Link2 } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { classNames } from '@renderer/kit/controls/classNames'
import { Select } from '@renderer/kit/controls/Select'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import {
  type Classification,
  CLASSIFICATION_CHOICES,
  classificationLabel,
  type ClassificationProjection,
} from '@renderer/services/loomwell/classification'
import { onNodeChange } from '@renderer/services/loomwell/knowledge/nodeChanges'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import { changeClassification } from './changeClassification'
import './ClassificationControl.css'

export interface ClassificationControlProps {
  /** As the host has read it. */
  projection: ClassificationProjection
  /** The host says beside it that the node can only be read. */
  saysReadOnly?: boolean
  /** Called after a change and after its undo. */
  onUpdated?(): void
}

const CHOICES = CLASSIFICATION_CHOICES.map((choice) => ({
  ...choice,
  name: `Set classification to ${choice.label}`,
}))
/**
 * Gives the select an entry to show while nothing is set. It is hidden, and choose ignores its
 * value.
 */
const UNCLASSIFIED = { value: '', label: classificationLabel(null), hidden: true } as const

/** How widely a node may be known, for whoever may change it as a choice. Each node has its own. */
export function ClassificationControl(props: ClassificationControlProps) {
  const { nodeId, path } = props.projection
  // A new key mounts the control afresh, so neither the copy nor an error of one node shows up on
  // another.
  return <ControlOfNode key={`${nodeId} ${path}`} {...props} />
}

function ControlOfNode({
  projection,
  saysReadOnly = false,
  onUpdated,
}: ClassificationControlProps) {
  const connection = useConnection()
  const [shown, setShown] = useState(projection)
  // The last projection from the host, kept apart from shown to notice when the host brings
  // something new.
  const [given, setGiven] = useState(projection)
  const [isSaving, setIsSaving] = useState(false)
  const [error, setError] = useState('')

  // A host that only hands over its old record again knows nothing of what was changed here.
  if (given !== projection) {
    // Recorded during render and before the comparison, so the next render finds both equal and
    // does not loop.
    setGiven(projection)
    // Compares content, not identity: if the node was changed to confidential here and the host
    // passes an equal copy of its old record, shown stays confidential.
    if (!hasSameContent(given, projection)) {
      setShown(projection)
      setError('')
    }
  }

  // An effect event sees the current projection and onUpdated, which lets the subscription below
  // be made once with no dependencies.
  const adopt = useEffectEvent((changed: ClassificationProjection) => {
    // Changes of other nodes arrive here as well.
    if (changed.nodeId !== projection.nodeId) return
    setShown(changed)
    onUpdated?.()
  })
  useEffect(
    () =>
      onNodeChange((change) => {
        if (change.projection) adopt(change.projection)
      }),
    [],
  )

  async function choose(value: Classification | '') {
    // Choosing the value already shown sends nothing, and a second choice is ignored while one is
    // being saved.
    if (!connection || isSaving || value === '' || value === shown.classification) return
    setIsSaving(true)
    setError('')
    try {
      // Success does not set shown here; the new value comes in through adopt or from the host.
      await changeClassification(connection, shown, value)
    } catch (failure) {
      setError(formatLoomwellError(failure))
    }
    // Reached after a failure too, since the catch does not rethrow; otherwise the select would go
    // on waiting.
    setIsSaving(false)
  }

  const { classification, classificationSource, inheritedFromPath, canEdit } = shown
  const label = classificationLabel(classification)
  // A linked classification follows another document, so it is fixed text here even for somebody
  // who can edit.
  const isLinked = classificationSource === 'linked_document'
  // Without a path to name, the note is left out.
  const tracked = isLinked && inheritedFromPath && `Tracks classification of ${inheritedFromPath}`
  const variant = classification === 'confidential' && 'classification--confidential'
  return (
    <span className="classification-control">
      {canEdit && !isLinked ? (
        <Select
          appearance="pill"
          className={classNames('classification', variant)}
          aria-label={`Classification, currently ${label}`}
          {...choiceOf([UNCLASSIFIED, ...CHOICES], classification ?? '')}
          waiting={isSaving || !connection}
          onChange={(value) => void choose(value)}
        />
      ) : (
        <span
          className={classNames('classification classification--fixed', variant)}
          role="img"
          aria-label={`Classification: ${label}`}
        >
          {label}
        </span>
      )}
      {tracked && (
        <span className="classification-note" title={tracked}>
          <Link2 />
          <span>{tracked}</span>
        </span>
      )}
      {!isLinked && !canEdit && !saysReadOnly && (
        <span className="classification-note">Read-only</span>
      )}
      {error && (
        <span className="classification-error" role="alert" title={error}>
          <CircleAlert />
          <span>{error}</span>
        </span>
      )}
    </span>
  )
}

/*
 * Runs the dialog that moves or copies one item into a chosen folder. Opening it starts a
 * classification check of the source; the picker supplies the folder, PreflightNotice the label,
 * and both feed into a single refusal that keeps the confirm button disabled. confirm then sends
 * the request and reports through onComplete what was really done. It doesn't close the dialog
 * itself; that is left to the caller.
 */
import { type RefObject, useState } from 'react'
import { uniqueId } from '@shared/ids/uniqueId'
import { isTrashPath } from '@shared/knowledge/pathRoots'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import {
  type Classification,
  createClassificationClient,
} from '@renderer/services/loomwell/classification'
import {
  createKnowledgeClient,
  type RelocatedItem,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { DestinationPicker, type DestinationPickerProps } from './DestinationPicker'
import { isInOtherSpace } from './destinations'
import './MoveToFolderModal.css'
import { PreflightNotice } from './PreflightNotice'

export interface RelocationResult extends RelocatedItem {
  /** What was done: what should have gone to another Space is copied there. */
  mode: 'move' | 'copy'
}

interface MoveToFolderModalProps extends Omit<DestinationPickerProps, 'selectedPath' | 'onSelect'> {
  returnFocusRef: RefObject<HTMLElement | null>
  /** Called also when the dialog was closed meanwhile. */
  onComplete(result: RelocationResult): void
  onClose(): void
}

/** Takes a folder, document or file to another folder. */
export function MoveToFolderModal({
  returnFocusRef,
  onComplete,
  onClose,
  ...choice
}: MoveToFolderModalProps) {
  const { connection, target, intent } = choice
  const { path: sourcePath, name } = target
  const isTrashed = isTrashPath(sourcePath)

  const [selectedPath, setSelectedPath] = useState<string | null>(null)
  const leavesSpace = selectedPath !== null && isInOtherSpace(selectedPath, sourcePath)
  // The intent is what was asked for, the mode what will happen: moving "sales/Plans" to
  // "sales/Art" stays a move, but to "~" it becomes a copy. The request, the button and the result
  // go by the mode.
  const mode = intent === 'copy' || leavesSpace ? 'copy' : 'move'

  const preflight = useResource(
    () =>
      createClassificationClient(connection.transport).preflightKnowledgeClassification(sourcePath),
    { key: sourcePath },
  )
  // Stays null while the check runs and when it fails without data; confirm does nothing until it
  // is there.
  const content = preflight.data
  const hasUnclassified = content !== null && content.unclassifiedCount > 0
  // A trashed item that is moved within its space needs no label. Any other relocation does as
  // soon as one piece of content is unclassified.
  const isLabelRequired = hasUnclassified && !(mode === 'move' && isTrashed)
  const [label, setLabel] = useState<Classification | null>(null)

  const [error, setError] = useState('')
  const [isConfirming, setIsConfirming] = useState(false)
  // The first reason that applies wins, so the folder comes before the label. The value is false
  // once nothing stands in the way.
  const refusal =
    selectedPath === null
      ? 'Choose a folder first.'
      : leavesSpace && isTrashed
        ? 'Choose a folder of its own Space: what is in the trash can’t leave it.'
        : isLabelRequired && !label && 'Choose a classification first.'

  async function confirm() {
    // The check for null repeats the first refusal but lets TypeScript treat the path as a string
    // below. isConfirming stops a second click from sending the request twice.
    if (selectedPath === null || refusal || !content || isConfirming) return
    setError('')
    setIsConfirming(true)
    const client = createKnowledgeClient(connection.transport)
    const relocate = mode === 'copy' ? client.copyPath : client.movePath
    try {
      // A label goes along only if something is unclassified, even when it was optional. Each
      // attempt with unclassified content gets a new operation id, also a retry after a failure.
      const result = await relocate(sourcePath, selectedPath, {
        classification: (hasUnclassified && label) || undefined,
        classificationManifestHash: content.manifestHash ?? undefined,
        operationId: hasUnclassified ? uniqueId() : undefined,
      })
      onComplete({ ...result, mode })
    } catch (failure) {
      setError(failureMessage(failure))
    }
    // Reached after success and failure alike, since the catch above doesn't throw again; after a
    // failure the person can try once more.
    setIsConfirming(false)
  }

  const verb = intent === 'copy' ? 'Copy' : 'Move'
  return (
    <AppModal
      ariaLabel={`${verb} ${name}`}
      title={`${verb} “${name}”`}
      className="move-dialog"
      closeOnBackdrop
      returnFocusRef={returnFocusRef}
      onClose={onClose}
    >
      <DestinationPicker {...choice} selectedPath={selectedPath} onSelect={setSelectedPath} />
      <PreflightNotice
        preflight={preflight}
        isLabelRequired={isLabelRequired}
        label={label}
        onLabel={setLabel}
      />
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <div className="app-modal-actions">
        <Button onClick={onClose}>Cancel</Button>
        <Button
          variant="primary"
          disabled={refusal}
          waiting={!content}
          loading={isConfirming}
          onClick={() => void confirm()}
        >
          {mode === 'copy' ? 'Copy here' : 'Move here'}
        </Button>
      </div>
    </AppModal>
  )
}

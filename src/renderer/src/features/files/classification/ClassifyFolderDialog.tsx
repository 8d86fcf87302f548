/*
 * Puts one label on the contents of a folder in a single request. A preflight read when the dialog
 * opens supplies the counts, a sample and a manifest hash. The chosen label and that hash are then
 * sent together, so nothing can be classified before the preflight has arrived. After success the
 * dialog closes, while the undo offer and the announcement to the rest of the program go out from
 * classifyFolder.
 */
import { counted } from '@shared/text/counted'
import { useState } from 'react'
import { offerClassificationUndo } from '@renderer/features/documents'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { Select } from '@renderer/kit/controls/Select'
import { useSaving } from '@renderer/kit/lib/useSaving'
import {
  type Classification,
  CLASSIFICATION_CHOICES,
  classificationLabel,
  type ClassificationPreflight,
  createClassificationClient,
} from '@renderer/services/loomwell/classification'
import { announceNodeChange } from '@renderer/services/loomwell/knowledge/nodeChanges'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import type { TreeTarget } from '../tree/treeTarget'
import './ClassifyFolderDialog.css'

/**
 * The entry with the empty value means that nothing is chosen yet. Classification itself has no
 * such value, so classify turns it away.
 */
const CHOICES = [{ value: '', label: 'Choose label…' } as const, ...CLASSIFICATION_CHOICES]

const items = (count: number) => counted(count, 'item')

interface ClassifyFolderDialogProps {
  connection: Connection
  target: TreeTarget
  onClose(): void
}

/** Gives everything in a folder one classification, as it was found when the dialog opened. */
export function ClassifyFolderDialog({
  connection,
  target: { path, name },
  onClose,
}: ClassifyFolderDialogProps) {
  // The path is the only thing the request depends on, so it serves as the key.
  const preflight = useResource(
    () => createClassificationClient(connection.transport).preflightKnowledgeClassification(path),
    { key: path },
  )
  const content = preflight.data
  const [label, setLabel] = useState<Classification | ''>('')
  const { save, isSaving, error } = useSaving({ failure: formatLoomwellError })

  async function classify() {
    // The button is disabled in both cases already. The check also narrows the types, so that
    // classifyFolder gets a real label and a loaded preflight.
    if (!content || !label) return
    // The dialog closes only when save reports success. Otherwise it stays open with the label
    // still chosen, and the error from useSaving appears below.
    if (await save(() => classifyFolder(connection, path, label, content))) onClose()
  }

  // A failed save is shown first. A preflight failure counts only while there is no content,
  // because content that has been loaded can still be classified.
  const failure = error || (preflight.error && !content ? formatLoomwellError(preflight.error) : '')
  return (
    <AppModal
      className="classify-dialog"
      ariaLabel={`Classify ${name}`}
      title={`Classify “${name}”`}
      description="This changes every Document and independent File Pointer in the folder."
      closeOnBackdrop
      onClose={onClose}
    >
      {preflight.loading && (
        <p className="classify-note" role="status">
          Checking folder contents…
        </p>
      )}
      {content && <FolderContent content={content} label={label} onLabel={setLabel} />}
      {failure && <FormMessage role="alert">{failure}</FormMessage>}
      <div className="app-modal-actions">
        <Button onClick={onClose}>Cancel</Button>
        <Button
          variant="primary"
          disabled={content ? !label && 'Choose a classification first.' : failure}
          waiting={!content}
          loading={isSaving}
          onClick={() => void classify()}
        >
          Classify folder
        </Button>
      </div>
    </AppModal>
  )
}

/** Ends when the deployment has done it, with a way back that outlives the dialog. */
async function classifyFolder(
  connection: Connection,
  path: string,
  label: Classification,
  { manifestHash }: ClassificationPreflight,
) {
  const client = createClassificationClient(connection.transport)
  // The hash ties the request to the folder contents that the dialog showed.
  const change = await client.bulkSetKnowledgeClassification(path, label, manifestHash ?? '')
  // The change has been made by now, but if the session ended while waiting, neither the undo
  // offer nor the announcement may reach whoever comes next.
  if (connection.session.signal.aborted) return
  // Used twice: at once for the folder, and by the undo offer, which needs to announce a change as
  // well.
  const showChange = (at: string) => announceNodeChange({ path: at })
  const message = `Classified ${items(change.changedCount)}.`
  const undoneMessage = 'Folder classification change undone.'
  // The answer is spread first, so the path and the two messages given here win over members of
  // the same name.
  offerClassificationUndo(connection, { ...change, path, message, undoneMessage }, showChange)
  showChange(path)
}

interface FolderContentProps {
  content: ClassificationPreflight
  label: Classification | ''
  onLabel(label: Classification | ''): void
}

/**
 * The label is held by the dialog and not here, because the button outside this component depends
 * on it too.
 */
function FolderContent({ content, label, onLabel }: FolderContentProps) {
  const { eligibleCount, unclassifiedCount, sample, sampleTruncated } = content
  return (
    <>
      <p className="classify-note" role="status">
        {`${items(eligibleCount)} will be updated; ${unclassifiedCount} currently Unclassified.`}
        {sampleTruncated && ' The preview is limited.'}
      </p>
      <div className="classify-label">
        Resulting classification
        <Select
          aria-label="Resulting classification for folder contents"
          options={CHOICES}
          value={label}
          onChange={onLabel}
        />
      </div>
      {sample.length > 0 && (
        <ul className="classify-sample">
          {sample.map((item) => (
            <li key={item.nodeId} title={item.path}>
              {`${item.path} · ${classificationLabel(item.classification)}`}
            </li>
          ))}
        </ul>
      )}
      <p className="classify-note">
        Already classified items are intentionally overwritten. This action is recorded in history.
      </p>
    </>
  )
}

import { X } from 'lucide-react'
import { type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { DocumentComparison } from '@renderer/features/comparison'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { pressable } from '@renderer/kit/controls/pressable'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { textInFrame } from '@renderer/kit/framedDocument/fillFrame'
import type { HistoryEvent } from '@renderer/services/loomwell/history/versionRecords'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import type { ResourceState } from '@renderer/services/reading/useResource'
import type { PrintAction } from '../preview/EntityPreview'
import { readImagesForPaper } from '../images/documentImages'
import { printHtmlMarkup, printRenderedElement } from '../printing/printDocument'
import { documentName } from '../reader/documentReaderTypes'
import { ClassificationEventDetail } from './ClassificationEventDetail'
import {
  actorName,
  collapsedHistoryItems,
  formatEventDate,
  type HistoryItem,
  isClassificationEvent,
  itemLabel,
  labelAction,
  pathTrail,
  savedVersions,
} from './historyItems'
import { VersionPreview } from './VersionPreview'
import './DocumentHistoryPanel.css'

export interface DocumentHistoryPanelProps {
  path: string
  history: ResourceState<HistoryEvent[]>
  /** As it is open now; files and folders have none. */
  document?: LoomwellDocument
  context?: ReadContext
  canRestore: boolean
  isFilePointer?: boolean
  /** Prints what is chosen, else the list. */
  printRef?: Ref<PrintAction>
  onRestored(): void
  onClose(): void
}

/** What happened to a node, and what its document was like before. It takes the place of the document. */
export const DocumentHistoryPanel = (props: DocumentHistoryPanelProps) => (
  <HistoryPanel key={`${props.path}\n${props.document?.id}`} {...props} />
)

function HistoryPanel(props: DocumentHistoryPanelProps) {
  const { path, history, document, context, isFilePointer = false, printRef, onClose } = props
  const events = history.data
  const items = useMemo(() => collapsedHistoryItems(events ?? []), [events])
  const versions = useMemo(() => savedVersions(events ?? []), [events])
  const [selected, setSelected] = useState<HistoryItem | 'current' | null>(null)
  const newest = versions.at(-1)
  const title = isFilePointer ? 'File Pointer history' : 'Version history'
  const connection = useConnection()
  const preview = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)

  useImperativeHandle(printRef, () => async () => {
    const shown = selected ? preview.current : list.current
    if (!connection || !shown) return
    const name = documentName({ document, path })
    const page = shown.querySelector('.stored-page')
    if (page) {
      const readImage = readImagesForPaper(connection, { ...context, documentPath: path })
      return printHtmlMarkup(connection.transport, textInFrame(page), name, readImage)
    }
    await printRenderedElement(connection.transport, shown, name)
  })

  return (
    <section
      className="document-history"
      aria-label={title}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.defaultPrevented) return
        event.preventDefault()
        onClose()
      }}
    >
      <div className="history-columns">
        <div ref={list} className="history-list">
          <div className="history-bar">
            <h3>{title}</h3>
            <IconButton
              variant="borderless"
              size="xs"
              aria-label="Close version history"
              onClick={onClose}
            >
              <X />
            </IconButton>
          </div>
          {document && newest !== undefined && !isFilePointer && (
            <Button
              block
              className="history-current"
              aria-pressed={selected === 'current'}
              onClick={() => setSelected('current')}
            >
              Version {newest} → Current
            </Button>
          )}
          <HistoryState history={history} />
          {items.length > 0 && (
            <HistoryRows
              label={isFilePointer ? 'File Pointer history events' : 'Document versions'}
              items={items}
              selected={selected === 'current' ? null : selected}
              onSelect={setSelected}
            />
          )}
        </div>
        <div
          ref={preview}
          className={classNames('history-preview', !selected && 'history-preview--empty')}
        >
          {selected === null && items.some(hasPreview) && (
            <p>Choose a version to see what changed.</p>
          )}
          {selected === 'current' && document && newest !== undefined && (
            <>
              <div className="history-bar">
                <h3>Version {newest} → Current</h3>
              </div>
              <DocumentComparison
                path={path}
                context={context}
                request={{
                  node_id: document.id,
                  scope: 'saved_to_current',
                  from: { seq: newest },
                  to: { revision: document.revision, current: true },
                }}
              />
            </>
          )}
          {selected && selected !== 'current' && (
            <SelectedEvent {...props} item={selected} versions={versions} />
          )}
        </div>
      </div>
    </section>
  )
}

function SelectedEvent({
  item,
  ...props
}: DocumentHistoryPanelProps & { item: HistoryItem; versions: readonly number[] }) {
  const seq = item.event.snapshotSeq
  if (seq !== null) return <VersionPreview key={seq} {...props} seq={seq} />
  return (
    <>
      <div className="history-bar">
        <h3>Preview</h3>
      </div>
      <ClassificationEventDetail {...item} />
    </>
  )
}

function HistoryState({ history: { data, error } }: Pick<DocumentHistoryPanelProps, 'history'>) {
  if (error) {
    return <ReadFailure isAlone text={failureMessage(error, 'Failed to load history.')} />
  }
  if (!data) {
    return (
      <p className="history-notice history-notice--late" role="status">
        Loading history…
      </p>
    )
  }
  return data.length === 0 && <p className="history-notice">No history yet.</p>
}

interface HistoryRowsProps {
  label: string
  items: readonly HistoryItem[]
  selected: HistoryItem | null
  onSelect(item: HistoryItem): void
}

function HistoryRows({ label, items, selected, onSelect }: HistoryRowsProps) {
  const list = useRef<HTMLUListElement>(null)
  useEffect(() => list.current?.querySelector<HTMLElement>('button:enabled')?.focus(), [])
  // The list gets smaller as soon as there is something to show.
  useEffect(() => {
    list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [selected])
  return (
    <ul ref={list} aria-label={label}>
      {items.map((item) => (
        <li key={item.event.ordinal}>
          <HistoryRow
            item={item}
            isSelected={item.event.ordinal === selected?.event.ordinal}
            onSelect={onSelect}
          />
        </li>
      ))}
    </ul>
  )
}

function rowHint({ event }: HistoryItem): string | undefined {
  if (event.snapshotSeq !== null) return 'Click to preview this version'
  return isClassificationEvent(event) ? 'Click to see the classification change' : undefined
}

/** Whether there is anything to see of an event. */
const hasPreview = ({ event }: HistoryItem) =>
  event.snapshotSeq !== null || isClassificationEvent(event)

interface HistoryRowProps extends Pick<HistoryRowsProps, 'onSelect'> {
  item: HistoryItem
  isSelected: boolean
}

function HistoryRow({ item, isSelected, onSelect }: HistoryRowProps) {
  const { event } = item
  const trail = pathTrail(event)
  return (
    <button
      type="button"
      title={rowHint(item)}
      className="history-row"
      aria-current={isSelected || undefined}
      onClick={() => onSelect(item)}
      {...pressable({
        disabled: !hasPreview(item) && `${labelAction(event.action)} — no content snapshot`,
      })}
    >
      <b>{itemLabel(item)}</b>
      <span>
        <span>{actorName(event)}</span>
        <time dateTime={event.createdAt}>{formatEventDate(event.createdAt)}</time>
      </span>
      {trail && <small title={trail}>{trail}</small>}
    </button>
  )
}

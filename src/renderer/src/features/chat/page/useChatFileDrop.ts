import { uniqueId } from '@shared/ids/uniqueId'
import { type DragEvent, useState } from 'react'
import { hasFileDragData, useFileDrop } from '@renderer/kit/controls/useFileDrop'
import type { DroppedFileBatch } from '../composer/composerTypes'

/** Files dropped anywhere on the page go to the chat that is on screen then. */
export function useChatFileDrop(chatKey: string) {
  const [dropped, setDropped] = useState<DroppedFileBatch | null>(null)
  const { isDragActive, dropHandlers } = useFileDrop(({ dataTransfer }) => {
    const files = Array.from(dataTransfer.files)
    if (files.length > 0) setDropped({ id: uniqueId(), chatKey, files })
  })
  return {
    isDragActive,
    dropHandlers: {
      ...dropHandlers,
      /** Words may be dragged into a question that is being edited. */
      onDrop(event: DragEvent) {
        if (event.isDefaultPrevented() || hasFileDragData(event)) dropHandlers.onDrop(event)
      },
    },
    files: {
      dropped,
      onDroppedTaken: (id: string) => setDropped((batch) => (batch?.id === id ? null : batch)),
    },
  }
}

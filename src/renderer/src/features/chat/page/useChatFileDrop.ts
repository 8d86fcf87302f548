import { uniqueId } from '@shared/ids/uniqueId'
import { type DragEvent, useState } from 'react'
import { hasFileDragData, useFileDrop } from '@renderer/kit/controls/useFileDrop'
import type { DroppedFileBatch } from '../composer/composerTypes'

/** Takes the files that are dropped anywhere on a chat, whatever stands there. */
export function useDropOnChat(takeFiles: (files: readonly File[]) => void) {
  const { isDragActive, dropHandlers } = useFileDrop(({ dataTransfer }) => {
    if (dataTransfer.files.length > 0) takeFiles(Array.from(dataTransfer.files))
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
  }
}

/** Files dropped on the page go to the chat that is on screen then. */
export function useChatFileDrop(chatKey: string) {
  const [dropped, setDropped] = useState<DroppedFileBatch | null>(null)
  const drop = useDropOnChat((files) => setDropped({ id: uniqueId(), chatKey, files }))
  return {
    ...drop,
    files: {
      dropped,
      onDroppedTaken: (id: string) => setDropped((batch) => (batch?.id === id ? null : batch)),
    },
  }
}

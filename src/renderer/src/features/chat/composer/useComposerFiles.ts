/*
 * Gathers the files picked or dropped for one chat into a single attachment queue, and hands back
 * the list with its actions. A drop arrives as a batch in the props and is queued by an effect.
 */
import { useEffect, useRef } from 'react'
import { useAttachmentQueue } from '../useChats'
import { useFileIntake } from './attachments/useFileIntake'
import type { ChatComposerProps } from './composerTypes'

/**
 * One shared array keeps the identity of an empty list the same between renders.
 */
const NO_FILES: readonly never[] = []

/** The files of the message, whichever way they come. */
export function useComposerFiles({ chatKey, files }: Pick<ChatComposerProps, 'chatKey' | 'files'>) {
  const queue = useAttachmentQueue()
  const { openFilePicker, ...intake } = useFileIntake(
    (added) => files && queue.add(files.store, added),
    files !== undefined,
  )
  const taken = useRef<string>(undefined)

  useEffect(() => {
    const batch = files?.dropped
    // The effect runs again whenever `files` changes, so the id of the last batch keeps it from
    // being queued twice.
    if (!batch || batch.chatKey !== chatKey || batch.id === taken.current) return
    taken.current = batch.id
    queue.add(files.store, batch.files)
    files.onDroppedTaken?.(batch.id)
  }, [chatKey, files, queue])

  return {
    ...intake,
    /** Absent where no files can be attached. */
    openFilePicker: files && openFilePicker,
    list: files?.list ?? NO_FILES,
    remove: (id: string) => files && queue.remove(files.store, id),
    retry: (id: string) => files && queue.retry(files.store, id),
  }
}

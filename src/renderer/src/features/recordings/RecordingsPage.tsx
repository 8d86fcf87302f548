/*
 * Lists recorded meetings and shows the chosen one beside the list. With a bridge, a library
 * object holds the state and does the work, and the page passes it the person's actions. Which
 * recording and tab are shown comes from a separate hook that is fed with the library's state.
 * Without a bridge the same frame appears with a fixed empty state and no actions.
 */
import type { ListedRecording, LoomwellBridge } from '@shared/bridge'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { ListAndDetail } from '@renderer/kit/pages/ListAndDetail'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { MEETING_SETTINGS_CHANGED } from '@renderer/services/speech/meetingSettings'
import { useEventCount } from '@renderer/services/reading/useEventCount'
import { createRecordings, WITHOUT_RECORDINGS } from './createRecordings'
import { RecordingDetail } from './detail/RecordingDetail'
import { RecordingList, RecordingTools } from './list/RecordingList'
import './RecordingsPage.css'
import { useShownRecording } from './useShownRecording'

/** Recorded meetings with their transcripts and summaries. The sound never leaves this machine. */
export function RecordingsPage() {
  const { bridge } = usePlatform()
  if (bridge) return <Library meetings={bridge.meetings} />
  return (
    <ListAndDetail
      {...PAGE}
      tools={<RecordingTools state={WITHOUT_RECORDINGS} />}
      detail={null}
      onReturn={false}
    >
      <RecordingList state={WITHOUT_RECORDINGS} />
    </ListAndDetail>
  )
}

/**
 * Shared by both forms of the page, so that the frame reads the same with and without a bridge.
 */
const PAGE = {
  className: 'recordings-page',
  title: 'Recordings',
  detailLabel: 'Meeting Recording detail',
  empty: {
    title: 'Select a recording',
    text: 'Choose a meeting Recording on the left to read its Summary or Transcript.',
  },
}

function Library({ meetings }: Pick<LoomwellBridge, 'meetings'>) {
  const memory = useConnection()?.memory
  // A library belongs to one pair of meetings and memory. When either changes, a new one takes
  // over and the effects below run for it.
  const library = useMemo(() => createRecordings(meetings, memory), [meetings, memory])
  const state = useStore(library.store)
  const { tab, recording, isNamed, show, showNewest } = useShownRecording(state)
  // The recording whose deletion awaits confirmation; null keeps the dialog closed.
  const [toDelete, setToDelete] = useState<ListedRecording | null>(null)
  useStarted(library)

  // The count serves only as a dependency of the effect below: each new value reads the settings
  // again.
  const settingsMayHaveChanged = useEventCount('focus', MEETING_SETTINGS_CHANGED)
  useEffect(() => void library.readSettings(), [library, settingsMayHaveChanged])
  // Runs whenever the recording object is a different one, so also when the same recording comes
  // as a new object, and not only after another is chosen.
  useEffect(() => {
    if (recording) library.open(recording)
  }, [library, recording])

  // React sets this to null when the page is unmounted, which is how the functions below notice
  // after waiting that it is gone.
  const page = useRef<HTMLDivElement>(null)

  async function importAudio() {
    // Without an id there is nothing to show, and the present selection stays. An imported
    // recording opens at its transcript, one chosen from the list at its summary.
    const id = await library.importAudio()
    // A person who has opened another page meanwhile stays there.
    if (id && page.current) show(id, 'transcript')
  }
  async function remove({ id }: ListedRecording) {
    // The dialog closes before the deletion is done, so a second click cannot confirm it again.
    setToDelete(null)
    // The selection moves to the newest recording only if the removal reports success; otherwise
    // the page stays where it was.
    if ((await library.remove(id)) && page.current) showNewest()
  }

  // Removing from the list only opens the dialog; the deletion itself begins with its confirm
  // button.
  const actions = {
    select: (id: string) => show(id, 'summary'),
    remove: setToDelete,
    toggleRecording: () => void library.toggleRecording(),
    importAudio: () => void importAudio(),
  }
  return (
    <>
      <ListAndDetail
        {...PAGE}
        ref={page}
        tools={<RecordingTools {...{ state, actions }} />}
        listStart={state.recordError && <FormMessage role="alert">{state.recordError}</FormMessage>}
        onReturn={isNamed && showNewest}
        detail={
          recording && (
            <RecordingDetail
              key={recording.id}
              meetings={meetings}
              library={library}
              state={state}
              recording={recording}
              tab={tab}
              onTab={(next) => show(recording.id, next)}
            />
          )
        }
      >
        <RecordingList {...{ state, actions }} selectedId={recording?.id} />
      </ListAndDetail>
      {toDelete && (
        <ConfirmDialog
          title={`Delete "${toDelete.title}"?`}
          confirmLabel="Delete"
          danger
          onConfirm={() => void remove(toDelete)}
          onClose={() => setToDelete(null)}
        >
          This can't be undone.
        </ConfirmDialog>
      )}
    </>
  )
}

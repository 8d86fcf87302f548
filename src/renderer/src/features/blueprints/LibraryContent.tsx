/*
 * Decides what the open library shows: the running installation if the library's store holds one,
 * else the catalogue, which first waits for the deployment's status. The library object comes from
 * the connection and is opened and closed with this component. Failures, waiting and unusable
 * states each take the place of the catalogue, while a usable one puts a notice above it.
 */
import { CircleAlert, RefreshCw, ShieldCheck } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import type { BlueprintStatus } from '@renderer/services/loomwell/blueprints/blueprintStatus'
import type { Connection } from '@renderer/services/session/connection'
import './LibraryContent.css'
import { InstallationView } from './installation/InstallationView'
import { Catalogue } from './library/Catalogue'
import {
  type BlueprintLibrary as Library,
  isInstallable,
  isReady,
  libraryOf,
} from './library/createLibrary'
import { statusText } from './library/statusTexts'

export interface LibraryContentProps {
  connection: Connection
  onClose(): void
  /** Shows a folder in place of the library. */
  onOpenFolder(path: string): void
}

/** The catalogue, or the blueprint that is being installed. */
export function LibraryContent({ connection, onClose, onOpenFolder }: LibraryContentProps) {
  const library = useMemo(() => libraryOf(connection), [connection])
  const installation = useStore(library.store, (state) => state.installation)
  // A ref and not state: the cleanup below has to see the value as it is at the moment of closing,
  // and setting it must not render anything.
  const comesBack = useRef(false)
  useEffect(() => {
    library.open()
    return () => library.close(comesBack.current)
  }, [library])

  // Without an installation in the store there is nothing to go on with, so leaving one by
  // library.leaveInstallation leads back here.
  if (!installation) return <CheckedCatalogue library={library} />
  return (
    <InstallationView
      key={installation.detail.slug}
      installation={installation}
      onBackToDetails={library.leaveInstallation}
      onClose={onClose}
      onOpenFolder={(path) => {
        // Has to come before onClose, because closing can unmount this component, and its cleanup
        // hands the flag to library.close.
        comesBack.current = true
        onClose()
        onOpenFolder(path)
      }}
    />
  )
}

/** The catalogue, once it is known that there is one. */
function CheckedCatalogue({ library }: { library: Library }) {
  // The error is looked at first, so a failed reading hides a status that was read earlier.
  const { data: status, error } = useStore(library.status.store)
  if (error) return <ReadFailure isAlone text={error} onRetry={() => void library.readStatus()} />
  if (!status) return <WaitingCard>Checking Blueprints availability…</WaitingCard>
  // Only an unreachable deployment gets a Retry button here; the other states that are not ready
  // show their text alone.
  if (!isReady(status)) {
    const { text, title } = statusText(status)
    return (
      <EmptyNote icon={<CircleAlert />} title={<b>{title}</b>}>
        {text}
        {status.state === 'unreachable' && (
          <Button onClick={() => void library.readStatus()}>
            <RefreshCw />
            Retry
          </Button>
        )}
      </EmptyNote>
    )
  }
  return (
    <>
      <StatusNotice status={status} />
      <Catalogue library={library} status={status} />
    </>
  )
}

/**
 * A status can be ready without being installable. The catalogue can then still be looked through,
 * and the notice changes its icon.
 */
function StatusNotice({ status }: { status: BlueprintStatus }) {
  const { text, title } = statusText(status)
  return (
    <p className="blueprint-notice" role="status">
      {isInstallable(status) ? <ShieldCheck /> : <CircleAlert />}
      <b>{title}</b> {text}
    </p>
  )
}

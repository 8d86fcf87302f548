import { CircleAlert, Download, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { Spinner } from '@renderer/kit/controls/Spinner'
import type { ChatConnectionStatus } from '@renderer/services/chatStream'
import { focusPage } from '../frame/focusPage'
import type { AutoUpdate } from './autoUpdate'
import { StatusStrip } from './StatusStrip'

interface AppStatusBannersProps {
  autoUpdate: AutoUpdate
  /** Left out where the page itself shows how the connection is. */
  connectionStatus?: ChatConnectionStatus | null
}

/** What the window has to say of a new version, and of a connection that is lost. */
export function AppStatusBanners({ autoUpdate, connectionStatus }: AppStatusBannersProps) {
  const update = useStore(autoUpdate.store)
  const isNews = !update.notificationDismissed
  const isResting = !update.installing && !update.readyForRestart
  const dismiss = <DismissButton onClick={autoUpdate.dismissUpdateNotice} />

  return (
    <>
      {isNews && update.installing && (
        <StatusStrip icon={<Download />} title="Installing update" actions={dismiss}>
          Loomwell is installing the latest version. The app may close briefly to finish the update.
        </StatusStrip>
      )}
      {update.manualDownloadRequired && (
        <StatusStrip
          icon={<Download />}
          title="A one-time download is needed to update Loomwell"
          actions={
            <>
              <Button variant="primary" onClick={autoUpdate.openManualDownload}>
                Download latest Loomwell
              </Button>
              <DismissButton onClick={autoUpdate.dismissManualDownload} />
            </>
          }
        >
          Your current installation stays available.
        </StatusStrip>
      )}
      {isNews && isResting && update.checkError && <FailedCheckBanner autoUpdate={autoUpdate} />}
      {isNews && isResting && update.error && !update.checkError && (
        <StatusStrip tone="alert" icon={<CircleAlert />} title="Update failed" actions={dismiss}>
          {update.error} Loomwell is still running its installed version.
        </StatusStrip>
      )}
      {update.readyForRestart && (isNews || update.restart === 'begun') && (
        <ReadyBanner autoUpdate={autoUpdate} />
      )}
      {connectionStatus?.state === 'reconnecting' && (
        <StatusStrip icon={<Spinner />}>
          Connection Lost, trying to reconnect in {connectionStatus.retryInSeconds}s
        </StatusStrip>
      )}
    </>
  )
}

function DismissButton({ onClick }: { onClick(): void }) {
  function dismiss() {
    onClick()
    // The notice takes its buttons along.
    focusPage('kept')
  }
  return (
    <Button variant="ghost" aria-label="Dismiss update notice" onClick={dismiss}>
      Dismiss
    </Button>
  )
}

function FailedCheckBanner({ autoUpdate }: { autoUpdate: AutoUpdate }) {
  const [retry, setRetry] = useState<'none' | 'running' | 'done'>('none')
  const isRunning = retry === 'running'

  async function checkAgain() {
    setRetry('running')
    await autoUpdate.checkForUpdate()
    setRetry('done')
  }

  return (
    <StatusStrip
      tone="alert"
      icon={<CircleAlert />}
      title={isRunning ? 'Checking for updates…' : 'Couldn’t check for updates'}
      actions={
        <>
          <Button waiting={isRunning} onClick={checkAgain}>
            {isRunning ? 'Checking…' : 'Retry'}
          </Button>
          <DismissButton onClick={autoUpdate.dismissUpdateNotice} />
        </>
      }
    >
      {FAILED_CHECK_TEXTS[retry]}
    </StatusStrip>
  )
}

const FAILED_CHECK_TEXTS = {
  none: 'Loomwell is still available. We’ll retry automatically.',
  running: 'Loomwell is still available.',
  done: 'The check failed again. Check your connection; we’ll also retry automatically.',
}

function ReadyBanner({ autoUpdate }: { autoUpdate: AutoUpdate }) {
  const { restart, restartError } = useStore(autoUpdate.store)
  const restarting = restart === 'begun'
  return (
    <StatusStrip
      icon={<RefreshCw />}
      title={restarting ? 'Restarting Loomwell…' : 'Update ready'}
      actions={
        <>
          <Button
            variant="primary"
            waiting={restart !== 'none'}
            aria-busy={restarting}
            onClick={autoUpdate.restartForUpdate}
          >
            {restarting ? 'Restarting…' : 'Restart to update'}
          </Button>
          {restart === 'none' && <DismissButton onClick={autoUpdate.dismissUpdateNotice} />}
        </>
      }
    >
      {restarting
        ? 'Please wait — Loomwell is installing the update and will reopen on its own. This can take a moment.'
        : restartError || 'Restart Loomwell to finish installing the latest version.'}
    </StatusStrip>
  )
}

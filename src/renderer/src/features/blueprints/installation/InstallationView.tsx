/*
 * Leads through an installation by showing the view that belongs to its current step. The step
 * lives in the installation's store, so the views call its methods and the store's change brings
 * the next view. While this component is mounted it attends the installation, and it opens the
 * setup chat only for somebody who is still here.
 */
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { useChatActions } from '@renderer/services/workspace/chatActions'
import type { Installation } from './createInstallation'
import { InstallationComplete } from './InstallationComplete'
import { InstallationReview } from './InstallationReview'
import { InstallForm } from './InstallForm'

interface InstallationViewProps {
  installation: Installation
  onBackToDetails(): void
  onClose(): void
  onOpenFolder(path: string): void
}

/** The way of one blueprint into a Space, from the choice of the place to what was created there. */
export function InstallationView({
  installation,
  onBackToDetails,
  onClose,
  onOpenFolder,
}: InstallationViewProps) {
  const step = useStore(installation.step)
  const { openConversation } = useChatActions()
  const isShown = useRef(true)
  useEffect(() => {
    // Set again on each run, because the cleanup of an earlier run has set it to false while the
    // ref lives on.
    isShown.current = true
    const leave = installation.attend()
    return () => {
      isShown.current = false
      leave()
    }
  }, [installation])

  async function setUp() {
    // Null means that the setup has failed; its error then shows through the settingUp store, and
    // the library stays open.
    const conversationId = await installation.setUp()
    // Whoever has closed the library meanwhile stays where they are.
    if (conversationId === null || !isShown.current) return
    onClose()
    openConversation(conversationId)
  }

  // The step's name narrows its type, so each view gets only the fields of its own step. A new
  // kind of step needs a case here.
  switch (step.name) {
    case 'choosing':
      return <InstallForm {...step} installation={installation} onBackToDetails={onBackToDetails} />
    case 'reviewing':
      return <InstallationReview review={step} installation={installation} />
    case 'installed':
      return (
        <InstallationComplete
          result={step.result}
          installation={installation}
          onSetUp={() => void setUp()}
          onClose={onClose}
          onOpenFolder={onOpenFolder}
        />
      )
  }
}

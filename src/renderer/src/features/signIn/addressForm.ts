import { latest } from '@shared/async/latest'
import { untilAborted } from '@shared/async/untilAborted'
import { normalizeDeploymentBaseUrl } from '@shared/loomwellProtocol'
import type { AuthContext } from './authContext'
import { formatAuthUiError, formatDeploymentConnectionError } from './authErrors'
import type { AuthSessionController } from './authSessionTypes'
import type { Deployments } from './deployments/deployments'

interface AddressForm extends Pick<
  AuthSessionController,
  'submitLoomwellUrl' | 'editLoomwellUrl' | 'backFromConnecting'
> {
  /** A web page starts where it was last. */
  resumeLastDeployment(): void
  stopTrying(): void
}

/** The form for a deployment's address, and the screen that shows while it is tried. */
export function createAddressForm(
  { store, platform, host, lastDeployment, whileBusy, log }: AuthContext,
  deployments: Deployments,
): AddressForm {
  const nextAttempt = latest()
  let isTrying = false

  async function tryAddress(origin: string, wordFailure: (failure: unknown) => string) {
    const signal = nextAttempt()
    isTrying = true
    store.setState({ loomwellUrlInput: origin, loomwellUrlError: '' })
    log('connect:start')
    try {
      await whileBusy(() => untilAborted(deployments.connect(origin, signal), signal))
      log('connect:done')
    } catch (failure) {
      log(signal.aborted ? 'connect:cancelled' : 'connect:failed')
      if (!signal.aborted) store.setState({ loomwellUrlError: wordFailure(failure) })
    } finally {
      if (!signal.aborted) isTrying = false
    }
  }

  function editAddress() {
    store.setState({ loomwellUrlError: '', loginError: '', registerError: '' })
    deployments.editAddress()
    host.current.onBaseUrlEditing()
  }

  return {
    resumeLastDeployment() {
      const origin = lastDeployment.read()
      if (!origin) return deployments.editAddress()
      void tryAddress(origin, (failure) =>
        formatAuthUiError(failure, 'Unable to use that Loomwell URL.'),
      )
    },

    async submitLoomwellUrl(event) {
      event.preventDefault()
      host.current.setAppError('')
      let origin: string
      try {
        origin = normalizeDeploymentBaseUrl(store.getState().loomwellUrlInput)
      } catch (failure) {
        const loomwellUrlError = formatAuthUiError(failure, 'Enter a valid Loomwell URL.')
        return store.setState({ loomwellUrlError })
      }
      await tryAddress(origin, formatDeploymentConnectionError)
    },

    stopTrying: nextAttempt.abort,
    editLoomwellUrl: editAddress,

    backFromConnecting() {
      store.setState({ loomwellUrlError: '' })
      if (!isTrying) return deployments.stopWaiting()
      isTrying = false
      nextAttempt.abort()
      // In the program the roster says where the next start begins.
      if (!platform.bridge) lastDeployment.remember(null)
      editAddress()
    },
  }
}

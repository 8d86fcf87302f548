import type { Instances, InstanceInfo } from '../../instances'
import type { SettingsFile } from '../settings/settingsFile'

/** The deployment that writes summaries. Address and user identify it when it is added again with a new id. */
export interface BackendChoice {
  summaryBackendInstanceId?: string
  summaryBackendBaseUrl?: string
  summaryBackendUserId?: string
}

export const pickChoice = (record: BackendChoice): BackendChoice => ({
  summaryBackendInstanceId: record.summaryBackendInstanceId,
  summaryBackendBaseUrl: record.summaryBackendBaseUrl,
  summaryBackendUserId: record.summaryBackendUserId,
})

/** Whether both mean the same person at the same deployment. */
const isSameChoice = (a: BackendChoice, b: BackendChoice): boolean =>
  a.summaryBackendInstanceId === b.summaryBackendInstanceId ||
  (a.summaryBackendUserId !== undefined &&
    a.summaryBackendUserId === b.summaryBackendUserId &&
    a.summaryBackendBaseUrl === b.summaryBackendBaseUrl)

export interface SummaryBackends {
  /** Null when the deployment was removed. */
  find(choice: BackendChoice): InstanceInfo | null
  isSignedIn(choice: BackendChoice): boolean
  /** Somebody else has signed in there since. */
  hasOtherUser(choice: BackendChoice): boolean
  /** The deployment was removed, and the person has chosen another one and is signed in there. */
  isReplaced(choice: BackendChoice): boolean
  /** The deployment in the settings. */
  configured(): BackendChoice
  /** Checks a person's choice; fails for a deployment where nobody is signed in. */
  choose(instanceId: string): BackendChoice
  /** Chooses the active deployment when none was ever chosen, and finds one that was added again. */
  establish(): void
}

export function createSummaryBackends(
  { roster, sessions }: Pick<Instances, 'roster' | 'sessions'>,
  settings: SettingsFile,
): SummaryBackends {
  const userOf = (instanceId: string) => sessions.getSessionUser(instanceId)?.id
  const isSignedInAt = (instanceId: string) =>
    sessions.publicRoster().instances.some(({ id, signedIn }) => id === instanceId && signedIn)

  const choiceOf = ({ id, baseUrl }: InstanceInfo): BackendChoice => ({
    summaryBackendInstanceId: id,
    summaryBackendBaseUrl: baseUrl,
    summaryBackendUserId: userOf(id),
  })

  function find(choice: BackendChoice): InstanceInfo | null {
    const { summaryBackendBaseUrl: address, summaryBackendUserId: userId } = choice
    const isSame = ({ id, baseUrl }: InstanceInfo) =>
      userId !== undefined && baseUrl === address && userOf(id) === userId
    return (
      roster.find(choice.summaryBackendInstanceId ?? null) ?? roster.instances.find(isSame) ?? null
    )
  }

  const configured = () => pickChoice(settings.get())
  function isSignedIn(choice: BackendChoice) {
    const instance = find(choice)
    return instance !== null && isSignedInAt(instance.id)
  }

  return {
    find,
    isSignedIn,
    hasOtherUser(choice) {
      const owner = choice.summaryBackendUserId
      const instance = find(choice)
      const user = instance && userOf(instance.id)
      return Boolean(owner && user && owner !== user)
    },
    isReplaced: (choice) =>
      !find(choice) && !isSameChoice(choice, configured()) && isSignedIn(configured()),
    configured,
    choose(instanceId) {
      const instance = roster.find(instanceId.trim())
      if (!instance || !isSignedInAt(instance.id)) throw new Error(CHOOSE_MESSAGE)
      return choiceOf(instance)
    },
    establish() {
      const known = settings.get()
      const instance = known.summaryBackendInstanceId ? find(known) : (roster.active() ?? null)
      if (!instance || !isSignedInAt(instance.id)) return
      const choice = choiceOf(instance)
      const isKnown =
        choice.summaryBackendInstanceId === known.summaryBackendInstanceId &&
        choice.summaryBackendBaseUrl === known.summaryBackendBaseUrl &&
        (choice.summaryBackendUserId ?? known.summaryBackendUserId) === known.summaryBackendUserId
      if (!isKnown) settings.change(choice)
    },
  }
}

export const CHOOSE_MESSAGE = 'Choose a signed-in Deployment for automatic Recording Summaries.'

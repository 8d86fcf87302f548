import { isOverdue } from '@shared/async/timeLimit'
import { latest } from '@shared/async/latest'
import { uniqueId } from '@shared/ids/uniqueId'
import { canMakeDigests } from '@shared/sha256'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import {
  hasBlueprintChanged,
  isDestinationTaken,
  wordBlueprintFailure,
} from '@renderer/services/loomwell/blueprints/blueprintFailures'
import type { BlueprintDetail } from '@renderer/services/loomwell/blueprints/blueprintRecords'
import type { PackageVersion } from '@renderer/services/loomwell/blueprints/blueprintStatus'
import {
  type BlueprintRepository,
  type InstallLocation,
  readInstallLocations,
} from '@renderer/services/loomwell/blueprints/blueprintsClient'
import type {
  BlueprintSelection,
  Installation as InstallationResult,
  InstallationPlan,
} from '@renderer/services/loomwell/blueprints/installationRecords'
import type { ReviewedFile } from '@renderer/services/loomwell/blueprints/reviewContent'
import { isOutcomeUnknown, isRefusal } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'
import { createReading, type Reading } from '../createReading'
import { type InstallChoice, missingChoice, selectionOf } from './choice'
import { isInPlace } from './isInPlace'

/** What a person looks at before anything is written. Exactly this is installed, or nothing. */
export interface Review {
  readonly name: 'reviewing'
  readonly selection: BlueprintSelection
  readonly plan: InstallationPlan
  /** Null until every file has been proved to be the one that will be installed. */
  readonly files: readonly ReviewedFile[] | null
  readonly hasReviewed: boolean
}

/** What was sent to be installed. */
export type SentInstallation = Pick<Review, 'selection' | 'plan'>

type Step =
  | { readonly name: 'choosing'; readonly isPlanning: boolean; readonly error: string }
  | Review
  | { readonly name: 'installed'; readonly result: InstallationResult }

export interface Installation {
  readonly detail: BlueprintDetail
  readonly version: PackageVersion
  readonly choice: ReadableStore<InstallChoice>
  readonly locations: Reading<InstallLocation[]>
  readonly step: ReadableStore<Step>
  readonly installing: Pick<Saving, 'store'>
  readonly settingUp: Pick<Saving, 'store'>
  /** Somebody looks at it. Call the returned function when they leave: toasts tell them what ends later. */
  attend(): () => void
  readLocations(): Promise<void>
  choose(change: Partial<InstallChoice>): void
  /** Asks the deployment what it would do, and for the contents of all files. */
  review(): Promise<void>
  backToChoice(): void
  setReviewed(hasReviewed: boolean): void
  install(): Promise<void>
  /** Starts a chat with an agent that helps to begin; resolves with its id, or null when that has failed. */
  setUp(): Promise<string | null>
  /** Drops what is still on its way. */
  end(): void
}

interface InstallationParts {
  connection: Connection
  repository: BlueprintRepository
  detail: BlueprintDetail
  /** Kept from one blueprint to the next. */
  choice: StoreApi<InstallChoice>
  /** Installations of which nobody knows whether they were carried out, by the slug of their blueprint. */
  unsettled: Map<string, SentInstallation>
  /** The repository has another edition than the one that was looked at. */
  onChanged(): void
}

const INSTALL_LIMIT_MS = 120_000
const NO_DIGESTS = 'This browser cannot create a Blueprint installation operation.'

const wordInstallFailure = (cause: unknown) =>
  isOverdue(cause) ? wordDeploymentFailure(cause) : wordBlueprintFailure(cause)

/** Installs one blueprint: where to, a look at everything that it brings, and then exactly that. */
export function createInstallation({
  connection,
  repository,
  detail,
  choice,
  unsettled,
  onChanged,
}: InstallationParts): Installation {
  const { clock, session, transport } = connection
  const { slug, title } = detail
  const { version } = repository
  const locations = createReading<InstallLocation[]>(connection)
  const step = createStore<Step>()(() => ({ name: 'choosing', isPlanning: false, error: '' }))
  const installing = createSaving(clock)
  const settingUp = createSaving(clock)
  const attempts = latest()
  const setupKeys = createIntentKeys()
  /** Names one installation, from its first plan until something else is chosen. */
  let operationId: string | null = null

  function backToChoice(error = '') {
    attempts.abort()
    operationId = null
    step.setState({ name: 'choosing', isPlanning: false, error }, true)
  }

  async function send(sent: SentInstallation, signal: AbortSignal) {
    const { plan, selection } = sent
    unsettled.set(slug, sent)
    try {
      const result = await repository.install(slug, selection, plan.manifest_hash, signal)
      unsettled.delete(slug)
      step.setState({ name: 'installed', result }, true)
    } catch (failure) {
      if (!isOutcomeUnknown(failure)) unsettled.delete(slug)
      throw failure
    }
  }

  /**
   * Whether an earlier installation has been carried out although its answer was lost. Then it is shown: a new plan
   * would take its files for somebody else's.
   */
  async function hasBeenInstalled(signal: AbortSignal): Promise<boolean> {
    const sent = unsettled.get(slug)
    if (!sent || !(await isInPlace(transport, sent.plan))) return false
    signal.throwIfAborted()
    try {
      await send(sent, signal)
      return true
    } catch (failure) {
      if (isRefusal(failure)) return false
      throw failure
    }
  }

  async function review() {
    const now = step.getState()
    if (now.name !== 'choosing' || now.isPlanning) return
    if (missingChoice(choice.getState(), detail, version)) return
    if (!canMakeDigests()) return backToChoice(NO_DIGESTS)
    operationId ??= uniqueId()
    const offered = locations.store.getState().data ?? []
    const selection = selectionOf(choice.getState(), detail, version, offered, operationId)
    const signal = attempts(session.signal)
    step.setState({ name: 'choosing', isPlanning: true, error: '' }, true)
    let plan: InstallationPlan
    try {
      if (await hasBeenInstalled(signal)) return
      plan = await repository.preflight(slug, selection, signal)
      signal.throwIfAborted()
    } catch (failure) {
      if (signal.aborted) return
      if (hasBlueprintChanged(failure)) return onChanged()
      const error = wordBlueprintFailure(failure)
      step.setState({ name: 'choosing', isPlanning: false, error }, true)
      return
    }
    const begun: Review = { name: 'reviewing', selection, plan, files: null, hasReviewed: false }
    installing.setError('')
    step.setState(begun, true)
    try {
      const files = await repository.reviewContent(detail, signal)
      if (!signal.aborted) step.setState({ ...begun, files }, true)
    } catch (failure) {
      if (signal.aborted) return
      if (hasBlueprintChanged(failure)) return onChanged()
      const error = wordBlueprintFailure(failure)
      backToChoice(`${error} Review destinations again before installing.`)
    }
  }

  async function install() {
    const now = step.getState()
    if (now.name !== 'reviewing' || !now.plan.installable || !now.files || !now.hasReviewed) return
    let refusal: unknown
    await installing.save(
      async (signal) => {
        try {
          await send(now, signal)
        } catch (failure) {
          refusal = failure
          throw failure
        }
      },
      {
        subject: title,
        done: `${title} is installed.`,
        failure: wordInstallFailure,
        limitMs: INSTALL_LIMIT_MS,
      },
    )
    if (hasBlueprintChanged(refusal)) onChanged()
    else if (isDestinationTaken(refusal)) backToChoice(wordBlueprintFailure(refusal))
  }

  async function setUp() {
    const now = step.getState()
    if (now.name !== 'installed') return null
    const { operation_id } = now.result
    let conversation: string | null = null
    await settingUp.save(
      async (signal) => {
        const answer = await setupKeys.send(operation_id, (key) =>
          repository.setUp(slug, operation_id, key, signal),
        )
        conversation = answer.conversation_id
      },
      {
        subject: `Agent setup of ${title}`,
        done: `The chat that sets up ${title} has begun.`,
        failure: wordInstallFailure,
        limitMs: INSTALL_LIMIT_MS,
      },
    )
    return conversation
  }

  return {
    detail,
    version,
    choice,
    locations,
    step,
    installing,
    settingUp,
    review,
    install,
    setUp,
    backToChoice: () => backToChoice(),
    attend() {
      const leave = [installing.attend(), settingUp.attend()]
      return () => leave.forEach((each) => each())
    },
    readLocations: () =>
      locations.read(async (signal) => {
        const offered = await readInstallLocations(transport)
        signal.throwIfAborted()
        const { targetSpace } = choice.getState()
        if (!offered.some(({ target_space }) => target_space === targetSpace)) {
          choice.setState({ targetSpace: offered[0]?.target_space ?? '' })
        }
        return offered
      }),
    choose(change) {
      choice.setState(change)
      backToChoice()
    },
    setReviewed(hasReviewed) {
      const now = step.getState()
      if (now.name === 'reviewing' && now.files) step.setState({ ...now, hasReviewed }, true)
    },
    end() {
      attempts.abort()
      locations.forget()
    },
  }
}

import { latest } from '@shared/async/latest'
import { withTimeLimit } from '@shared/async/timeLimit'
import { backoff, type BackoffRule } from '@shared/time/backoff'
import { sleep } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { readAuthRuntimeConfig } from '@renderer/services/loomwell/auth'
import type { EmailDraft } from '@renderer/services/loomwell/emailDrafts/emailDraft'
import { createEmailDraftClient } from '@renderer/services/loomwell/emailDrafts/emailDraftClient'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import type { FileBridge } from '@renderer/services/loomwell/uploads/desktopFiles'
import type { ChatActivity } from '@renderer/services/loomwell/workspaceEvents'
import { nextOpening } from '@renderer/services/workspace/openingOrder'
import type { Connection } from '@renderer/services/session/connection'
import { untilReturn } from '@renderer/services/session/returns'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import { createReviewedDraft, isBusy, type ReviewedDraft } from './createReviewedDraft'
import {
  type EmailText,
  fieldsOfText,
  isEdited,
  isUnsavedEmail,
  type UnsavedEmail,
} from './draftText'
import { describeEmailDraftError } from './emailDraftErrors'

/**
 * - unavailable: there is nothing to review, or `error` says why nobody knows
 * - open: `drafts` has at least one
 */
interface EmailComposerState {
  readonly status: 'closed' | 'loading' | 'unavailable' | 'open'
  /** In the order of the deployment. */
  readonly drafts: readonly ReviewedDraft[]
  readonly activeIndex: number
  readonly error: string
  /** Whether the deployment keeps edits, files and signatures. */
  readonly keepsEdits: boolean
  /** A person has opened it and goes on in the text. What an agent opens takes no focus. */
  readonly takesFocus: boolean
  /** An agent has opened it, and nobody has gone there yet: it must not cover what they do. */
  readonly isOffered: boolean
  /** When it was opened last, among all that opens beside the page. */
  readonly openedAs: number
}

/** The e-mails that agents prepare in one chat, for review beside it. */
export interface EmailComposer {
  readonly conversationId: string
  readonly store: ReadableStore<EmailComposerState>
  /** There was no e-mail in its chat: another composer will do as well. */
  isUnused(): boolean
  /** For a person. Reads the drafts afresh. */
  open(): void
  /** An agent works on an e-mail: shows it as soon as the deployment has it. */
  followActivity(event: Pick<ChatActivity, 'activity' | 'turnId'>): void
  /** Reads the drafts again, and takes them where they conflict with what was written here. */
  reload(): void
  show(index: number): void
  /** Somebody goes on in it, or elsewhere: the focus stays with them. */
  settleFocus(): void
  send(draft: ReviewedDraft): Promise<void>
  discard(draft: ReviewedDraft): Promise<void>
  /** What was written is stored all the same. */
  close(): void
}

export interface EmailComposerPorts {
  connection: Connection
  conversationId: string
  /** Whether its chat is on screen. */
  isShown(): boolean
  /** Absent on the web. */
  bridge?: FileBridge
  onSent(recipients: readonly string[]): void
  /** A text of the person's gave way to that of the deployment; `restore` brings it back. Returns how to end the notice. */
  onReplaced(restore: () => void): () => void
  /** An e-mail that is not on screen any more could not be sent. Returns how to end the notice. */
  onUnsent(message: string): () => void
}

const COMPOSE_TOOLS = ['composeGmail', 'composeOutlook']
const ATTACH_TOOL = 'attachFilesToEmailDraft'

export const isAboutEmail = ({ tool }: ChatActivity['activity']): boolean =>
  [ATTACH_TOOL, ...COMPOSE_TOOLS].includes(tool ?? '')

const POLL_MS = 500
/** How long somebody who leaves waits for a deployment that does not answer. */
const LEAVE_LIMIT_MS = 5000
const RETRY: BackoffRule = { baseMs: 1000, maxExponent: 5, ceilingMs: 30_000, jitter: 0.2 }

const CLOSED: EmailComposerState = {
  status: 'closed',
  drafts: [],
  activeIndex: 0,
  error: '',
  keepsEdits: false,
  takesFocus: false,
  isOffered: false,
  openedAs: 0,
}

/** Whatever comes later, people have gone on elsewhere by then. */
const NOTHING = { status: 'unavailable', drafts: [], activeIndex: 0, takesFocus: false } as const

interface Reading {
  /** Whether this is what was waited for. */
  isReady(listed: readonly EmailDraft[]): boolean
  /** After so many answers any will do. */
  attempts: number
  /** What an agent has done was sent or discarded since: an old stream tells it again. */
  isOver?(listed: readonly EmailDraft[]): boolean
  /** A person has asked for it: the texts of these give way to what the deployment has. */
  replaced?: ReadonlySet<ReviewedDraft>
}

const isStaged = ({ status }: EmailDraft) => status === 'staged'
const hasConflict = ({ store }: ReviewedDraft) => store.getState().hasConflict

export function createEmailComposer({
  connection,
  conversationId,
  isShown,
  bridge,
  onSent,
  onReplaced,
  onUnsent,
}: EmailComposerPorts): EmailComposer {
  const { transport, clock, session } = connection
  const { signal } = session
  const store = createStore<EmailComposerState>(() => CLOSED)
  const state = store.getState
  const client = createEmailDraftClient(transport, conversationId)
  const nameOf = ({ id }: EmailDraft) => `${conversationId}/${id}`
  const unsaved = keptValuesOf<UnsavedEmail>(connection, 'email', isUnsavedEmail)
  const nextReading = latest()
  /** Those on screen, and those that still store what was written. */
  const known = new Map<string, ReviewedDraft>()
  /** Sent or discarded here. A list that was asked for before would bring them back. */
  const resolved = new Set<string>()
  /** How to end what people were told of an e-mail, once it is sent or discarded. */
  const notices = new Map<string, (() => void)[]>()
  /** A stream that is taken up again tells everything once more. */
  const heard = new Set<string>()
  /** The turn that has brought the composer to the front last. */
  let broughtUpBy: string | null = null
  let config: ReturnType<typeof readAuthRuntimeConfig> | null = null

  const keepAll = () => known.forEach((draft) => draft.keepUnsaved())
  let isKeeping = false
  /** From the first e-mail on, nothing of one is lost to somebody who leaves. */
  function keepWhenLeaving() {
    if (isKeeping) return
    isKeeping = true
    globalThis.window?.addEventListener('pagehide', keepAll)
    signal.addEventListener('abort', () => {
      globalThis.window?.removeEventListener('pagehide', keepAll)
      keepAll()
    })
    connection.beforeLeaving(async () => {
      const saveAll = () => Promise.all([...known.values()].map((draft) => draft.save()))
      await withTimeLimit(clock, LEAVE_LIMIT_MS, saveAll).catch(() => null)
    })
  }

  async function keepsEdits(): Promise<boolean> {
    config ??= readAuthRuntimeConfig(transport)
    try {
      return (await config).emailDraftsV2Enabled
    } catch (failure) {
      config = null
      throw failure
    }
  }

  /** Reads the drafts until they are as wanted, and shows what there is meanwhile. */
  async function read(wanted: Reading) {
    const { attempts } = wanted
    const reading = nextReading(signal)
    for (let attempt = 1; !reading.aborted; attempt += 1) {
      const isLast = attempt >= attempts
      const waits = untilReturn(clock)
      try {
        if (await readOnce(wanted, isLast, reading)) return
      } catch (failure) {
        if (reading.aborted) return
        if (isLast) showFailure(failure, wanted)
        if (isLast && isFinalFailure(failure)) return
      }
      const wait = isLast ? backoff(attempt - attempts, RETRY) : POLL_MS
      await sleep(waits, wait, reading).catch(() => undefined)
    }
  }

  /** Returns whether nothing is left to wait for. */
  async function readOnce(
    { isReady, isOver, replaced }: Reading,
    isLast: boolean,
    reading: AbortSignal,
  ): Promise<boolean> {
    const unchanged = new Map([...known].map(([name, draft]) => [name, draft.watch()]))
    const [keeps, listed] = await Promise.all([keepsEdits(), client.list()])
    const staged = listed.filter((draft) => isStaged(draft) && !resolved.has(nameOf(draft)))
    const added = await Promise.all(
      staged
        .filter((draft) => !known.has(nameOf(draft)))
        .map(async (draft) => ({ draft, kept: await unsaved.read(nameOf(draft)) })),
    )
    if (reading.aborted) return true
    const isCurrent = staged.every((draft) => unchanged.get(nameOf(draft))?.() ?? true)
    for (const { draft, kept } of added) add(draft, kept, keeps)
    for (const draft of listed.filter((each) => !isStaged(each))) {
      known.get(nameOf(draft))?.forget()
      endNotices(nameOf(draft))
    }
    if (staged.length === 0 && isOver?.(listed)) {
      close()
      return true
    }
    const isDone = isReady(listed) || isLast
    if (staged.length > 0 || isDone) {
      const drafts = staged.flatMap((now) => {
        const draft = known.get(nameOf(now))
        if (draft && unchanged.get(draft.name)?.()) take(draft, now, replaced)
        return draft ?? []
      })
      showDrafts(drafts, keeps)
    }
    return isDone && isCurrent
  }

  /** What is on screen stays there; only who has asked for newer drafts hears that there are none. */
  function showFailure(failure: unknown, { replaced }: Reading) {
    const error = describeEmailDraftError(failure, 'Loomwell could not load the email drafts.')
    if (state().status !== 'open') store.setState({ ...NOTHING, error })
    else if (replaced) store.setState({ error })
  }

  /** Of several texts that were kept the newest goes on; the person hears of the others. */
  function add(listed: EmailDraft, kept: readonly UnsavedEmail[], keeps: boolean) {
    const name = nameOf(listed)
    const before = kept.at(-1)
    const ports = { name, client, clock, signal, unsaved, before, bridge, keepsEdits: keeps }
    const draft = createReviewedDraft(listed, ports)
    keepWhenLeaving()
    known.set(name, draft)
    for (const { edits } of kept.slice(0, -1)) offer(draft, edits)
  }

  function offer(draft: ReviewedDraft, text: EmailText) {
    const end = onReplaced(() => draft.edit(text))
    keepNotice(draft, end)
  }
  function keepNotice({ name }: ReviewedDraft, end: () => void) {
    notices.set(name, [...(notices.get(name) ?? []), end])
  }
  function endNotices(name: string) {
    notices.get(name)?.forEach((end) => end())
    notices.delete(name)
  }

  function take(
    draft: ReviewedDraft,
    listed: EmailDraft,
    replaced: ReadonlySet<ReviewedDraft> | undefined,
  ) {
    if (!replaced?.has(draft) || !hasConflict(draft)) return draft.receive(listed)
    const text = draft.reload(listed)
    if (text) offer(draft, text)
  }

  function showDrafts(staged: readonly ReviewedDraft[], keeps: boolean) {
    const { drafts: before, activeIndex } = state()
    // One that is on its way may have left the list already; its answer decides.
    const leaving = before.filter(
      (draft) => !staged.includes(draft) && draft.store.getState().isSending,
    )
    const drafts = [...staged, ...leaving]
    for (const draft of before) if (!drafts.includes(draft)) known.delete(draft.name)
    const shown = drafts.findIndex((draft) => draft === before[activeIndex])
    if (drafts.length === 0) return store.setState({ ...NOTHING, error: '' })
    store.setState({
      status: 'open',
      drafts,
      keepsEdits: keeps,
      activeIndex: shown < 0 ? Math.max(0, Math.min(activeIndex, drafts.length - 1)) : shown,
      error: '',
    })
  }

  function close() {
    nextReading.abort()
    for (const draft of state().drafts) void draft.save().then(() => letGo(draft))
    keepAll()
    store.setState(CLOSED)
  }

  /** The deployment has all of it. */
  function letGo(draft: ReviewedDraft) {
    const now = draft.store.getState()
    const isAtRest = !isBusy(now) && !isEdited(now)
    if (state().status === 'closed' && isAtRest) known.delete(draft.name)
  }

  function bringUp() {
    if (state().status === 'closed') store.setState({ isOffered: true, openedAs: nextOpening() })
    if (state().status !== 'open') store.setState({ status: 'loading', error: '' })
  }

  function readAfresh() {
    const replaced = new Set([...known.values()].filter(hasConflict))
    void read({ isReady: () => true, attempts: 1, replaced })
  }

  function resolve({ name }: ReviewedDraft) {
    resolved.add(name)
    known.delete(name)
    endNotices(name)
  }

  /** Takes an e-mail off the screen that needs no review any more. */
  function drop(draft: ReviewedDraft) {
    resolve(draft)
    const { drafts, activeIndex } = state()
    const left = drafts.filter((each) => each !== draft)
    if (left.length === drafts.length) return
    const isBefore = drafts.indexOf(draft) < activeIndex
    const index = Math.min(isBefore ? activeIndex - 1 : activeIndex, left.length - 1)
    store.setState({ drafts: left, activeIndex: index })
    if (left.length === 0) close()
  }

  return {
    conversationId,
    store,
    isUnused: () => state().status === 'closed' && !isKeeping && heard.size === 0,
    close,
    open() {
      bringUp()
      store.setState({ takesFocus: true, isOffered: false, openedAs: nextOpening() })
      readAfresh()
    },
    reload: readAfresh,
    followActivity({ activity, turnId }) {
      if (!isAboutEmail(activity)) return
      const { tool, draft_id: draftId, draft_revision: revision } = activity
      const isAttaching = tool === ATTACH_TOOL
      const target = draftId && revision ? `${conversationId}/${draftId} ${revision}` : null
      if (target && heard.has(target)) return
      if (target) heard.add(target)
      const isClosed = state().status === 'closed'
      bringUp()
      // It may stand behind a document that was opened since. What people open during the turn stays in front.
      if (isClosed || (target && !isAttaching && turnId !== broughtUpBy)) {
        broughtUpBy = turnId
        store.setState({ openedAs: nextOpening() })
      }
      const before = new Map(
        state().drafts.map(({ id, store: draft }) => [id, draft.getState().draft.revision]),
      )
      const isChanged = (listed: readonly EmailDraft[]) =>
        listed.length !== before.size ||
        listed.some(({ id, revision }) => before.get(id) !== revision)
      void read({
        attempts: isAttaching ? 120 : 6,
        isOver: (listed) => listed.some((draft) => draft.id === draftId && !isStaged(draft)),
        isReady(listed) {
          if (target)
            return listed.some((each) => each.id === draftId && each.revision === revision)
          return isAttaching ? isChanged(listed) : listed.filter(isStaged).length > before.size
        },
      })
    },
    settleFocus: () => store.setState({ takesFocus: false, isOffered: false }),
    show(index) {
      const last = state().drafts.length - 1
      store.setState({ activeIndex: Math.max(0, Math.min(index, last)) })
    },

    async send(draft) {
      const outcome = await draft.send()
      if (signal.aborted) return
      if (outcome === 'sent') onSent(fieldsOfText(draft.store.getState().edits).to)
      if (outcome === 'kept') {
        const { error } = draft.store.getState()
        if (!isShown() || !state().drafts.includes(draft)) keepNotice(draft, onUnsent(error))
        return
      }
      if (outcome === 'sent') return drop(draft)
      // Somebody has sent or discarded it before: the others may have changed as well.
      resolve(draft)
      if (!state().drafts.includes(draft)) return
      store.setState({ status: 'loading' })
      readAfresh()
    },
    async discard(draft) {
      if ((await draft.discard()) !== 'kept') drop(draft)
    },
  }
}

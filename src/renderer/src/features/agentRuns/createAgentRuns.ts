/*
 * Keeps a store in step with the background runs of a chat or a person. Loading lists the runs,
 * settles which one is selected and then opens a follower, whose events, statuses and snapshots go
 * into the known runs; a delayed `show` copies these into the store. Two timers read the selected
 * run and the list besides, for streams that fall silent. Commands go out one by one, and the
 * record they return takes the same way as a snapshot. A new load replaces the known runs and the
 * follower, so late answers have to be checked against what is current.
 */
import { latest } from '@shared/async/latest'
import { every } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import { createBackgroundRunClient } from '@renderer/services/loomwell/agentRuns/backgroundRunClient'
import { createRunFollower, type RunFollower } from '@renderer/services/loomwell/agentRuns/follower'
import type {
  AgentRun,
  AgentRunStatusSummary,
} from '@renderer/services/loomwell/agentRuns/runRecords'
import { MAX_SUBSCRIPTIONS } from '@renderer/services/loomwell/agentRuns/subscribe'
import { isFinalFailure, readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { formatLoomwellError, isConflict } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { type AgentRuns, type AgentRunsState, NOTHING_KNOWN } from './agentRunsState'
import { createApprovalReader } from './createApprovalReader'
import { createKnownRuns } from './createKnownRuns'
import { createRunCommands, type RunCommand } from './createRunCommands'
import { listRuns } from './listRuns'
import { isOver, withSummary } from './agentRun'

/** Events come in bursts; they are shown together. */
const SHOW_AFTER_MS = 50
const READ_SELECTED_MS = 3000
/**
 * Also how long the note about a finished run stays on screen.
 */
const READ_LIST_MS = 15_000
/** So long a log may stand still although the run has gone further. */
const STALLED_MS = 30_000

const HAS_FINISHED = 'This Sub-agent finished its run. Ask the main Agent to follow up.'

const isAsleep = (error: unknown) =>
  isConflict(error) && error.message.includes('Waking a sleeping Sub-agent')

/** What has to work again before its failure is forgotten. */
type Source = 'list' | 'history' | 'selection' | 'command'

interface AgentRunsOptions {
  connection: Connection
  /** Only the runs of this chat; without it all of the person. */
  conversationId?: string
  /** Selected from the start, also when no list has it. */
  selectedRunId?: string | null
}

export function createAgentRuns({
  connection,
  conversationId,
  selectedRunId = null,
}: AgentRunsOptions): AgentRuns {
  const { clock, conversationEvents, session, transport } = connection
  const client = createBackgroundRunClient(transport)
  const store = createStore<AgentRunsState>(() => ({ ...NOTHING_KNOWN, selectedRunId }))
  const life = new AbortController()
  // Aborted when the runs are stopped or the session ends, whichever comes first.
  const ended = AbortSignal.any([life.signal, session.signal])
  const nextLoad = latest()
  const nextSelection = latest()
  const approvals = createApprovalReader({ transport, clock, signal: ended, onRead: showSoon })
  // The latest status of runs that are not known yet, kept while their records are read.
  const announced = new Map<string, AgentRunStatusSummary>()
  let knownRuns = createKnownRuns(conversationId)
  let follower: RunFollower | null = null
  // What the follower was last told to follow, not what would be chosen now.
  let followed: readonly string[] = []
  let failedSource: Source | null = null
  /** What a person has asked for, and may get when they ask again. */
  let unanswered: RunCommand | null = null
  let isShowing = false
  /** How far the selected run was when it was selected. */
  let awaitedSeq = 0
  // The length of the selected log and the time when it last counted as moving; `checkSelected`
  // measures a standstill from here.
  let moved = { seq: 0, at: 0 }

  const selectedId = () => store.getState().selectedRunId
  const read = (runId: string, signal: AbortSignal) =>
    readUntilAnswered(() => client.getBackgroundRun(runId), signal, clock)

  function show() {
    isShowing = false
    if (ended.aborted) return
    // The state before the update is needed below to notice the moment at which the selected run
    // ends.
    const { events: shown, selectedRun: before } = store.getState()
    const selectedRun = knownRuns.run(selectedId() ?? '') ?? null
    const log = knownRuns.log(selectedId() ?? '')
    // The known log grows in place, so the store needs a copy to see a change. If length and last
    // event agree, the old array stays and nobody redraws for it.
    const isSame = shown.length === log.length && shown.at(-1) === log.at(-1)
    const events = isSame ? shown : [...log]
    // With 40 events in the log and 120 awaited, the history still counts as loading.
    store.setState({
      runs: knownRuns.listed(),
      selectedRun,
      events,
      isHistoryLoading: log.length < awaitedSeq,
      approval: selectedRun && approvals.approvalOf(selectedRun, events),
    })
    // Its events don't tell which files and documents it leaves behind.
    if (before && selectedRun?.id === before.id && isOver(selectedRun) && !isOver(before))
      void renew(selectedRun.id)
  }

  // The first call starts the timer and those of the next 50 ms join it. Callers may therefore ask
  // for it before they have changed anything, as `onStatus` does.
  function showSoon() {
    if (isShowing) return
    isShowing = true
    clock.after(SHOW_AFTER_MS, show)
  }

  // Only the latest failure is kept; an earlier one of another source is overwritten, and so is a
  // notice.
  function fail(source: Source, error: unknown) {
    if (ended.aborted) return
    failedSource = source
    const text = typeof error === 'string' ? error : formatLoomwellError(error)
    store.setState({ error: text, isRefused: source === 'command', notice: '' })
  }

  /** A failure is forgotten once the same works again. */
  function settle(source: Source) {
    // A list that can be read again must not wipe out the message of a failed command.
    if (failedSource !== source) return
    failedSource = null
    store.setState({ error: '' })
  }

  // A run of another chat makes this throw when the runs are bound to one chat, so callers treat
  // it like a failed reading.
  function receive(run: AgentRun) {
    knownRuns.receive(run)
    showSoon()
  }

  async function renew(runId: string) {
    try {
      receive(await read(runId, ended))
    } catch {
      // Refused: what its events told stands.
    }
  }

  // Several statuses of an unknown run lead to one reading: the first starts it, the later ones
  // just replace the summary that is waiting.
  function onStatus(summary: AgentRunStatusSummary) {
    showSoon()
    if (knownRuns.onStatus(summary)) return
    const isBeingRead = announced.has(summary.id)
    announced.set(summary.id, summary)
    if (!isBeingRead) void discover(summary.id)
  }

  async function discover(runId: string) {
    try {
      const run = await read(runId, ended)
      // Looked up after the reading, so that a status which came in meanwhile is applied too.
      const summary = announced.get(runId)
      receive(summary ? withSummary(run, summary) : run)
    } catch (error) {
      fail('list', error)
    } finally {
      // Also after a failure, so that the next status of this run starts a new reading.
      announced.delete(runId)
    }
  }

  function createFollower(signal: AbortSignal): RunFollower {
    // The callbacks write to whatever `knownRuns` is now. Without this check a follower of an
    // earlier load could put its events into the new collection.
    const whileCurrent =
      <Value>(hear: (value: Value) => void) =>
      (value: Value) => {
        if (!signal.aborted) hear(value)
      }
    return createRunFollower(
      {
        conversationId,
        openStream: conversationEvents.openAgentRunStream,
        readEvents: client.listBackgroundRunEvents,
        onEvent: whileCurrent((event) => {
          knownRuns.onEvent(event)
          showSoon()
        }),
        onStatus: whileCurrent(onStatus),
        onSnapshot: whileCurrent(receive),
        onConnection: whileCurrent((connection) => {
          store.setState({ connection })
          if (connection === 'connected') settle('history')
        }),
        onError: whileCurrent((error) => fail('history', error)),
      },
      { session, clock },
    )
  }

  /**
   * A chat has a status feed that tells how all its runs are, so that one is enough; older deployments don't
   * send the feed without any. A person's runs have no such feed: all that still work are followed.
   */
  function runsToFollow(): readonly string[] {
    // In a person's list the selected run comes first, so that the cut at the maximum can't drop
    // it. With b selected and a and b working, the result is b, a.
    const selected = selectedId()
    const working = (knownRuns.listed() ?? []).filter((run) => !isOver(run)).map(({ id }) => id)
    if (conversationId && selected) return [selected]
    if (conversationId) return followed.length > 0 ? followed : working.slice(-1)
    return [...new Set(selected ? [selected, ...working] : working)].slice(0, MAX_SUBSCRIPTIONS)
  }

  /** Runs that are over stay followed until there is another one: nothing comes of them. */
  function followNew() {
    // While a and b are followed, wanting just a changes nothing; wanting a and c follows anew.
    if (runsToFollow().some((id) => !followed.includes(id))) follow()
  }

  function follow() {
    followed = runsToFollow()
    follower?.follow(followed)
  }

  async function load() {
    // Everything of the load before is dropped before the first wait. Without a follower, the
    // timed checks and the reading in `select` hold back until this load is through.
    const signal = nextLoad(ended)
    nextSelection.abort()
    follower?.close()
    follower = null
    followed = []
    knownRuns = createKnownRuns(conversationId)
    failedSource = null
    store.setState({ isLoading: true, connection: 'connecting', error: '', notice: '' })
    try {
      const runs = await readUntilAnswered(() => listAndTell(signal), signal, clock)
      // The order matters: `findSelected` looks into the list, and what to follow depends on the
      // selection.
      knownRuns.list(runs)
      settle('list')
      await findSelected(signal)
      follower = createFollower(signal)
      follow()
      // Not delayed, so that the runs are in the store before `isLoading` becomes false.
      show()
    } catch (error) {
      // A load that was replaced leaves the loading state to its successor.
      if (signal.aborted) return
      fail('list', error)
      store.setState({ connection: 'offline' })
    }
    store.setState({ isLoading: false })
  }

  /** Says at once that the deployment is away; the list is there as soon as it is back. */
  async function listAndTell(signal: AbortSignal) {
    try {
      return await listRuns(client, conversationId, signal)
    } catch (error) {
      if (!signal.aborted) {
        fail('list', error)
        store.setState({ connection: 'offline', isLoading: false })
      }
      // Thrown on, because the surrounding `readUntilAnswered` has to learn of the failure.
      throw error
    }
  }

  async function findSelected(signal: AbortSignal): Promise<void> {
    const wanted = selectedId()
    let runId = wanted
    if (runId && !knownRuns.run(runId)) {
      try {
        knownRuns.receive(await read(runId, signal))
      } catch (error) {
        // An abort is no failure of the selection; it ends the whole load.
        signal.throwIfAborted()
        fail('selection', error)
        runId = null
      }
    }
    // Another one was chosen meanwhile.
    if (selectedId() !== wanted) return findSelected(signal)
    // A person's list falls back to its first run, also when the wanted one could not be read. A
    // chat stays without a selection.
    runId ??= conversationId ? null : (knownRuns.listed()?.[0]?.id ?? null)
    awaitedSeq = knownRuns.run(runId ?? '')?.event_seq ?? 0
    store.setState({ selectedRunId: runId })
  }

  async function select(runId: string) {
    const run = knownRuns.run(runId)
    // A selected run that is not known yet may be asked for again.
    if (runId === selectedId() && run) return
    const signal = nextSelection(ended)
    awaitedSeq = run?.event_seq ?? 0
    failedSource = null
    store.setState({ selectedRunId: runId, error: '' })
    // The list that is being read takes it up.
    if (!follower) return
    // Shows what is already known of the run before its record is read afresh.
    show()
    followNew()
    try {
      const run = await read(runId, signal)
      knownRuns.receive(run)
      // The record may be further than the known one, and the history is complete only when the
      // log reaches it.
      awaitedSeq = run.event_seq
    } catch (error) {
      if (signal.aborted) return
      fail('selection', error)
      store.setState({ selectedRunId: null })
      awaitedSeq = 0
    }
    show()
  }

  /** Keeps up with a run also where its stream is silent. */
  async function checkSelected() {
    const run = knownRuns.run(selectedId() ?? '')
    if (!follower || !run || isOver(run)) return
    // Asked once without repeating; a failure is swallowed by `oneAtATime` and the next tick tries
    // again.
    const newest = await client.getBackgroundRun(run.id)
    // The selection may have changed during the request, and the standstill is measured for the
    // selected run alone.
    if (ended.aborted || selectedId() !== run.id) return
    receive(newest)
    // The log has no gaps from its first event on, so its length can be compared with `event_seq`.
    const seq = knownRuns.log(run.id).length
    // A log that has caught up counts as moving. With 12 events while the run is at 15, the time
    // stands still, and after 30 seconds the runs are followed again.
    if (seq !== moved.seq || seq >= newest.event_seq) moved = { seq, at: clock.now() }
    else if (clock.now() - moved.at >= STALLED_MS) {
      // Gives the new attempt another 30 seconds before the next one.
      moved = { seq, at: clock.now() }
      follow()
    }
  }

  async function checkList() {
    if (!follower) return
    if (conversationId) {
      // A load during the request puts another collection in place, and the answer then belongs to
      // the old one.
      const current = knownRuns
      const runs = await client.listConversationBackgroundRuns(conversationId)
      if (ended.aborted || current !== knownRuns) return
      // Merged one by one: a run that is missing from the answer stays listed.
      runs.forEach(receive)
      settle('list')
    }
    if (store.getState().connection === 'offline') follow()
    else followNew()
  }

  async function command(asked: RunCommand): Promise<boolean> {
    const { action, runId, send, notice } = asked
    if (store.getState().busy || ended.aborted) return false
    // A new command gives up the chance to repeat the one before.
    failedSource = null
    unanswered = null
    store.setState({ busy: action, error: '', notice: '' })
    try {
      const run = await send()
      receive(run)
      store.setState({ notice: notice?.(run) ?? '' })
      return true
    } catch (error) {
      // Awaited, so that `busy` holds until the explanation is there.
      if (action === 'steer' && isAsleep(error)) await explainEnd(runId)
      else fail('command', error)
      // What a decision is about may have changed: its card asks again.
      if (action !== 'approval' && !isFinalFailure(error)) unanswered = asked
      return false
    } finally {
      store.setState({ busy: null })
    }
  }

  async function explainEnd(runId: string) {
    try {
      // Read first, so that the run's record is renewed along with the message.
      receive(await client.getBackgroundRun(runId))
      fail('command', HAS_FINISHED)
      clock.after(READ_LIST_MS, () => {
        // The text serves as the mark: if another error has taken its place, the timer leaves it
        // alone.
        if (store.getState().error === HAS_FINISHED) settle('command')
      })
    } catch (error) {
      fail('command', error)
    }
  }

  const commands = createRunCommands(client, command)

  const checkListOrTell = () => checkList().catch((error: unknown) => fail('list', error))

  return {
    store,
    // The timers may start before the load, since their checks do nothing without a follower.
    // Stopping aborts `life` for good, which is why these runs can't be started a second time.
    start() {
      const stopChecking = [
        every(clock, READ_SELECTED_MS, oneAtATime(checkSelected)),
        every(clock, READ_LIST_MS, oneAtATime(checkListOrTell)),
      ]
      void load()
      return () => {
        life.abort()
        stopChecking.forEach((stop) => stop())
        follower?.close()
      }
    },
    select: (runId) => void select(runId),
    ...commands,
    // Stands after the spread to replace the plain command. A decision that was not taken has its
    // approval read again.
    async decide(approval, decision, binding) {
      const isTaken = await commands.decide(approval, decision, binding)
      const run = knownRuns.run(approval.run_id)
      if (!isTaken && run) approvals.renew(approval, run.conversation_id)
      return isTaken
    },
    // Without a command to repeat, everything is loaded from the start.
    retry: () => void (failedSource === 'command' && unanswered ? command(unanswered) : load()),
    clearError: () => settle('command'),
  }
}

/** Skips a call while the one before still waits for its answer. */
function oneAtATime(run: () => Promise<void>): () => void {
  // If a reading begins at 3 seconds and takes 7, the ticks at 6 and 9 are skipped and the one at
  // 12 reads again.
  let isRunning = false
  return () => {
    if (isRunning) return
    isRunning = true
    run()
      .catch(() => {
        // The next check follows soon.
      })
      .finally(() => {
        isRunning = false
      })
  }
}

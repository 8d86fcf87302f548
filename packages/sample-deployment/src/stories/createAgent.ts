import { setMaxListeners } from 'node:events'
import { SECOND } from '../clock.ts'
import type { KnowledgeNode } from '../data/knowledge/nodes.ts'
import type { Person } from '../data/people.ts'
import { ApiError } from '../http/errors.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'
import type { Activity, FailureKind, Proposal, Story, StoryAgent } from './agent.ts'
import { documentVerbs } from './documents.ts'

/** Where an agent works: a chat, a background run, the builder. It shows and keeps what happens. */
export interface Stage {
  /** A thought while it comes. */
  thinking?(phase: string, piece: string): void
  thought(phase: string, text: string): void
  /** An answer while it comes. */
  writing(piece: string): void
  written(text: string, kind: 'preamble' | 'final'): void
  /** A tool call that still runs, which is not kept. */
  using(activity: Activity): void
  used(activity: Activity): void
  cite?(node: KnowledgeNode, passage: string): string
  decision(proposal: Proposal): Promise<boolean>
  startedOver(attempt: number, details: { message?: string; reason?: string }): void
  failed(kind: FailureKind, message: string): void
}

interface Engagement {
  task: string
  user: Person
  /** Ends the work wherever it is. */
  stopped: AbortSignal
  attempt?: number
}

export type Ending =
  | { outcome: 'succeeded' | 'stopped' }
  | { outcome: 'failed'; kind: FailureKind; message: string }

class StoryFailed extends Error {
  override readonly name = 'StoryFailed'
  constructor(
    readonly kind: FailureKind,
    message: string,
  ) {
    super(message)
  }
}

const WORD_TIME = 40
const FIRST_PAUSE = 300

/** A text as it streams, some words at a time. */
function* piecesOf(text: string, words: number): Generator<string> {
  for (const [piece] of text.matchAll(new RegExp(`\\s*(\\S+\\s*){1,${words}}`, 'g'))) yield piece
}

/** The one engine behind every story: it gives time to what an agent does, and tells the stage. */
export function createAgent(
  stage: Stage,
  { task, user, stopped, attempt = 1 }: Engagement,
  { clock, data, settings }: Pick<World, 'clock' | 'data' | 'settings'>,
) {
  // A story may wait for many things at once.
  setMaxListeners(0, stopped)
  const patience = /\bslow/i.test(task) ? 5 : 1
  let written = ''
  /** Keeps an answer apart from the preamble before it. */
  let gap = ''
  let attempts = attempt

  function endText(kind: 'preamble' | 'final') {
    const text = written.trim()
    written = ''
    if (!text) return
    gap = '\n\n'
    stage.written(text, kind)
  }
  function orStopped<T>(event: Promise<T>): Promise<T> {
    if (stopped.aborted) return Promise.reject(stopped.reason)
    return new Promise((resolve, reject) => {
      const stop = () => reject(stopped.reason)
      stopped.addEventListener('abort', stop, { once: true })
      event.then(resolve, reject).finally(() => stopped.removeEventListener('abort', stop))
    })
  }
  const pause = (ms: number) =>
    orStopped(new Promise<void>((due) => void clock.after((ms * patience) / settings.pace, due)))
  async function call(activity: Activity) {
    endText('preamble')
    await pause(SECOND / 2)
    stage.used(activity)
  }
  function show(activity: Activity) {
    endText('preamble')
    stage.using(activity)
  }

  const agent: StoryAgent = {
    task,
    user,
    now: () => clock.now(),
    pause,
    call,
    show,
    waitFor(event) {
      endText('preamble')
      return orStopped(event)
    },
    async think(text) {
      endText('preamble')
      const phase = newId()
      for (const piece of piecesOf(text, 3)) {
        stage.thinking?.(phase, piece)
        await pause(WORD_TIME)
      }
      stage.thought(phase, text)
    },
    async say(text, wordsAtOnce = 3) {
      const start = written ? '' : gap
      for (const piece of piecesOf(start + text, wordsAtOnce)) {
        written += piece
        stage.writing(piece)
        await pause(WORD_TIME)
      }
    },
    ...documentVerbs({ pause, show, call }, user, data.knowledge, stage.cite),
    ask: (proposal) => agent.waitFor(stage.decision(proposal)),
    async startOver(details = {}) {
      written = ''
      gap = ''
      attempts += 1
      stage.startedOver(attempts, details)
      await pause(SECOND)
    },
    async fail(kind, message) {
      stage.failed(kind, message)
      await pause(SECOND)
      throw new StoryFailed(kind, message)
    },
  }

  /** Plays a story to its end. What the agent has written by then is its answer. */
  async function play(tell: () => ReturnType<Story>): Promise<Ending> {
    try {
      // Whoever gave the task hears that it was taken before anything happens.
      await pause(FIRST_PAUSE)
      await tell()
      return { outcome: 'succeeded' }
    } catch (error) {
      if (stopped.aborted) return { outcome: 'stopped' }
      // Somebody may have moved a document that the story needs.
      if (error instanceof ApiError) {
        return { outcome: 'failed', kind: 'internal_error', message: error.message }
      }
      if (!(error instanceof StoryFailed)) throw error
      return { outcome: 'failed', kind: error.kind, message: error.message }
    } finally {
      endText('final')
    }
  }
  return { agent, play }
}

import type { BridgeCaller, HostWindow } from '@loomwell/desktop-host'
import type { ConversationSpeechEvent } from '@shared/bridge'
import type { SpeechEvent } from '@shared/speechProtocol'
import type { CaptureSlot, SpeechEngine } from '../engine'
import { createListeners } from '../listeners'

const LONGEST_ID = 128

/** A page that people may speak to, for as long as its window has the focus. */
export interface ConversationTarget {
  readonly window: HostWindow
  /** The running capture, if any. */
  readonly sessionId: string | null
}

type WithoutTarget<T> = T extends unknown ? Omit<T, 'generation' | 'sessionId'> : never
type ConversationNews = WithoutTarget<ConversationSpeechEvent>

/** Lets a person speak to the page in front of them and read the words while they speak. */
export interface ConversationSpeech {
  /** `generation` is the page's own name for this registration; null takes it back. */
  registerConversationSpeech(caller: BridgeCaller, generation: unknown): void
  /** The registered page if it may still listen. */
  focusedConversationTarget(): ConversationTarget | null

  startConversationSpeech(owner: ConversationTarget, sessionId: string): Promise<void>
  /** The text is empty when the page may no longer hear it. */
  stopConversationSpeech(
    owner: ConversationTarget,
    deliverEvent?: boolean,
  ): Promise<{ text: string }>
  /** Discards this capture and tells the page; the page stays registered. */
  cancelConversationSpeech(owner: ConversationTarget, sessionId: string): void
  invalidateConversationSpeech(): void

  emitConversationSpeech(owner: ConversationTarget, news: ConversationNews): void
  onConversationSpeechInvalidated(listener: () => void): () => void
}

export interface ConversationSpeechDeps {
  engine: Pick<SpeechEngine, 'onSpeechEvent'>
  slot: CaptureSlot
  /** Whose workspace is open; null when nobody is signed in. */
  speechScope(): string | null
}

interface Target extends ConversationTarget {
  sessionId: string | null
  scope: string
  generation: string
  revision: number
  unfollow(): void
}

export const isSpeechId = (value: unknown): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= LONGEST_ID

export function createConversationSpeech(deps: ConversationSpeechDeps): ConversationSpeech {
  const { engine, slot, speechScope } = deps
  const invalidations = createListeners<[]>('speech')
  let target: Target | null = null

  function send({ window, generation }: Target, news: object) {
    if (window.isDestroyed) return
    window.send('speech:conversation', { generation, ...news } as ConversationSpeechEvent)
  }

  function invalidate() {
    const dropped = target
    if (!dropped) return
    target = null
    dropped.unfollow()
    if (dropped.sessionId !== null) void slot.cancelCapture(dropped.sessionId)
    invalidations.tell()
    send(dropped, { type: 'cancelled' })
  }

  function focusedTarget(): Target | null {
    if (!target) return null
    const { window, scope } = target
    if (window.isDestroyed || !window.isFocused || scope !== speechScope()) invalidate()
    return target
  }

  /** Whether the page may still hear what this capture brings. */
  const isCurrent = (owner: ConversationTarget, sessionId: string) =>
    focusedTarget() === owner && owner.sessionId === sessionId

  function emit(owner: ConversationTarget, news: ConversationNews) {
    const current = focusedTarget()
    if (current !== owner) return
    const { sessionId } = current
    send(current, { ...(sessionId === null ? {} : { sessionId }), ...news })
  }

  async function hear(event: SpeechEvent) {
    const owner = focusedTarget()
    if (!owner || owner.sessionId === null) return
    const { sessionId } = owner
    if (event.event === 'audio-level') {
      if (typeof event.rms === 'number') emit(owner, { type: 'level', rms: event.rms })
    } else if (event.event === 'partial') {
      const { revision, text, generation } = event
      if (event.sessionId !== sessionId || !slot.ownsPartial(sessionId, generation)) return
      if (!Number.isSafeInteger(revision) || revision <= owner.revision) return
      owner.revision = revision
      emit(owner, { type: 'partial', revision, text })
    } else if (event.event === 'partial-error') {
      const { message, generation } = event
      if (event.sessionId !== sessionId) return
      const isOwned = await slot.ownsPartialAfterStart(sessionId, generation)
      if (isOwned && isCurrent(owner, sessionId)) emit(owner, { type: 'preview-error', message })
    }
  }

  engine.onSpeechEvent((event) => void hear(event))

  return {
    registerConversationSpeech({ window, isTopFrame }, generation) {
      if (generation === null) {
        if (target?.window === window) invalidate()
        return
      }
      const scope = speechScope()
      if (!window?.isFocused || !isTopFrame || scope === null || !isSpeechId(generation)) {
        throw new Error('Calendar microphone is unavailable in this window.')
      }
      invalidate()
      const endings = [window.onBlurred, window.onClosed, window.onLoadStarted]
      const unfollow = endings.map((follow) => follow(invalidate))
      target = {
        window,
        scope,
        generation,
        sessionId: null,
        revision: 0,
        unfollow: () => unfollow.forEach((stop) => stop()),
      }
    },

    focusedConversationTarget: focusedTarget,

    async startConversationSpeech(owner, sessionId) {
      const current = focusedTarget()
      if (!current || current !== owner || current.sessionId !== null) {
        throw new Error('This microphone session is no longer available.')
      }
      current.sessionId = sessionId
      current.revision = 0
      try {
        await slot.startCapture(sessionId, true)
      } catch (error) {
        if (current.sessionId === sessionId) current.sessionId = null
        throw error
      }
      if (isCurrent(current, sessionId)) emit(current, { type: 'recording' })
      else await slot.cancelCapture(sessionId)
    },

    async stopConversationSpeech(owner, deliverEvent = false) {
      const current = focusedTarget()
      const sessionId = current?.sessionId ?? null
      if (!current || current !== owner || sessionId === null) return { text: '' }
      emit(current, { type: 'transcribing' })
      try {
        const result = await slot.finishCapture(sessionId)
        if (!isCurrent(current, sessionId)) return { text: '' }
        if (deliverEvent) emit(current, { type: 'final', text: result.text })
        return result
      } finally {
        if (current.sessionId === sessionId) current.sessionId = null
      }
    },

    cancelConversationSpeech(owner, sessionId) {
      void slot.cancelCapture(sessionId)
      if (!isCurrent(owner, sessionId) || !target) return
      emit(owner, { type: 'cancelled' })
      target.sessionId = null
    },
    invalidateConversationSpeech: invalidate,
    emitConversationSpeech: emit,
    onConversationSpeechInvalidated: invalidations.add,
  }
}

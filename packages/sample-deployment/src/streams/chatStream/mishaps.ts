import type { Connection } from '../../sockets/socketServer.ts'
import type { ChatEventFrame } from './log.ts'

/** The words that trouble the connection, whatever the agent does. */
export const MISHAPS = {
  drop: 'breaks off',
  restart: 'closes as a restarting server does',
  gap: 'loses an event on the way',
  twice: 'brings every event twice',
  shuffle: 'swaps two events',
  resync: 'asks the program to compare with the stored conversation',
  unavailable: 'refuses the message at first',
  doubt: 'takes the message, but cannot tell whether it did',
  silence: 'takes the message, but never answers',
  hesitate: 'acknowledges the message after three seconds, or fifteen with **slow**',
  stubborn: 'does not let itself be stopped',
  deaf: 'misses what you add, and ends a second later',
} as const

type Mishap = keyof typeof MISHAPS

/** So many frames of a turn arrive before something happens to them. */
const GOOD_FRAMES = 12

export interface Mishaps {
  /** Whether a message asks for a mishap. */
  isAsked(mishap: Mishap, message: string): boolean
  /** Whether a message asks for a mishap that has not happened to it yet. */
  strikes(mishap: Mishap, message: string, key: string): boolean
  /** Sends the frames of a turn, with whatever its message asks to go wrong. */
  sender(
    connection: Connection,
    turn: { id: string; prompt: string } | null,
  ): (frame: ChatEventFrame) => void
}

export function createMishaps(): Mishaps {
  const happened = new Set<string>()

  const isAsked = (mishap: Mishap, message: string) =>
    new RegExp(`\\b${mishap}\\b`, 'i').test(message)

  function strikes(mishap: Mishap, message: string, key: string): boolean {
    const id = `${key} ${mishap}`
    if (!isAsked(mishap, message) || happened.has(id)) return false
    happened.add(id)
    return true
  }

  return {
    isAsked,
    strikes,
    sender(connection, turn) {
      if (!turn) return (frame) => connection.send(frame)
      const { id, prompt } = turn
      const doubled = /\btwice\b/i.test(prompt)
      let sent = 0
      let held: ChatEventFrame | null = null
      return (frame) => {
        if (frame.delivery === 'replay') return connection.send(frame)
        sent += 1
        const due = (mishap: Mishap) => sent > GOOD_FRAMES && strikes(mishap, prompt, id)
        const numbered = frame.conversation_seq > 0
        if (numbered && due('gap')) return
        if (numbered && due('shuffle')) {
          held = frame
          return
        }
        connection.send(frame)
        if (doubled) connection.send(frame)
        if (numbered && held) {
          connection.send(held)
          held = null
        }
        if (due('resync')) {
          const { conversation_id, turn_id } = frame
          const reason = 'log_trimmed'
          connection.send({
            type: 'sync_required',
            channel: 'chat',
            conversation_id,
            turn_id,
            reason,
          })
        }
        if (due('restart')) connection.close(1012, 'restart')
        if (due('drop')) connection.close(1011, 'dropped')
      }
    },
  }
}
